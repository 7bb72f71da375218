import { BareScreen } from "@/components/base/BareScreen";

export default function DataManagementScreen() {
  return <BareScreen title="Data management" />;
}
