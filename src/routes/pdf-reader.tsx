import { BareScreen } from "@/components/BareScreen";

export default function PDFReaderScreen() {
  return <BareScreen title="Reading mode" />;
}
