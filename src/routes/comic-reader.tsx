import { BareScreen } from "@/components/base/BareScreen";
import { useCurrentBook } from "@/reader/session/useCurrentBook";

export default function ComicReaderScreen() {
  const book = useCurrentBook();
  return book && <BareScreen name={book.name} />;
}
