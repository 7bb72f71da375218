export { openPdf as open } from "../book/pdf/pdf";
export { prepareWorker } from "../book/pdf/pdfFile";
