// The PDF library's own worker, which reads the file and decodes its pictures.

import "pdfjs-dist/legacy/build/pdf.worker.min.mjs";
import { unzipSync } from "fflate";

// The library fetches each CMap as a separate file. They are shipped as one archive, since unpacking 170 files would
// slow down the app's first start.
const fetchFile = self.fetch.bind(self);
let maps: Promise<ArrayBuffer> | undefined;

self.fetch = async (address, options) => {
  const [archive = "", wanted] = String(address).split(/(?<=cmaps\.zip)\//);
  if (!wanted) return fetchFile(address, options);
  maps ??= fetchFile(archive).then((response) => response.arrayBuffer());
  const map = unzipSync(new Uint8Array(await maps), { filter: ({ name }) => name === wanted })[wanted];
  return new Response(map?.slice(), { status: map ? 200 : 404 });
};
