import { BareScreen } from "@/components/BareScreen";

export default function ScanBookScreen() {
  return <BareScreen title="Scan local books" />;
}
