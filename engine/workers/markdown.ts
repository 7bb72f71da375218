// Converts Markdown to HTML.

import { marked } from "marked";
import { serve } from "./serve";

marked.use({
  tokenizer: {
    // A footnote of one word looks like the address of a link, and would not be shown. False: as usual.
    def: (text) => (/^ {0,3}\[\^/.test(text) ? undefined : false),
  },
});

export const jobs = serve({ convert: (text: string) => marked.parse(text) });
