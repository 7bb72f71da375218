import { BareScreen } from "@/components/BareScreen";
import { useCurrentBook } from "@/reader/useCurrentBook";

export default function PDFReaderScreen() {
  const book = useCurrentBook();
  return book && <BareScreen name={book.name} />;
}
