import { BareScreen } from "@/components/BareScreen";

export default function ReaderScreen() {
  return <BareScreen title="Reading mode" />;
}
