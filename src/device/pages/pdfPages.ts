/*
 * Joins the PDF renderer to hidden iframes in the browser.
 */
import { askPage } from "./hiddenPages";
import { pdfRenderer } from "./pdfRenderer";

export const pdfPages = pdfRenderer(askPage);
