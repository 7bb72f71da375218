// Converts Markdown to HTML.

import { marked } from "marked";
import { serve } from "./serve";

export const jobs = serve({ convert: (text: string) => marked.parse(text) });
