import { BareScreen } from "@/components/BareScreen";

export default function DataManagementScreen() {
  return <BareScreen title="Data management" />;
}
