import { BareScreen } from "@/components/base/BareScreen";

export default function BindDriveScreen() {
  return <BareScreen title="Select data source" />;
}
