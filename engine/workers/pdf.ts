// The PDF library's own worker, which reads the file and decodes its pictures.

import "pdfjs-dist/legacy/build/pdf.worker.mjs";
