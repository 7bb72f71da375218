import { BareScreen } from "@/components/BareScreen";

export default function AutoImportScreen() {
  return <BareScreen title="Auto import folder" />;
}
