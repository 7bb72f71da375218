import { BareScreen } from "@/components/base/BareScreen";
import { useCurrentBook } from "@/reader/session/useCurrentBook";

export default function PDFReaderScreen() {
  const book = useCurrentBook();
  return book && <BareScreen name={book.name} />;
}
