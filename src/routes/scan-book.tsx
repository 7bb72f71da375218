import { BareScreen } from "@/components/base/BareScreen";

export default function ScanBookScreen() {
  return <BareScreen title="Scan local books" />;
}
