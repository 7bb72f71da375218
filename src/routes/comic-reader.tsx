export { ComicReaderScreen as default } from "@/reader/comic/ComicReaderScreen";
