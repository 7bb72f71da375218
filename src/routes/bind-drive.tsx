import { BareScreen } from "@/components/BareScreen";

export default function BindDriveScreen() {
  return <BareScreen title="Select data source" />;
}
