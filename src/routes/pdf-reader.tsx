export { PDFReaderScreen as default } from "@/reader/pdf/PDFReaderScreen";
