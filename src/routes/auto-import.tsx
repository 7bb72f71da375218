import { BareScreen } from "@/components/base/BareScreen";

export default function AutoImportScreen() {
  return <BareScreen title="Auto import folder" />;
}
