import { BareScreen } from "@/components/BareScreen";

export default function ComicReaderScreen() {
  return <BareScreen title="Reading mode" />;
}
