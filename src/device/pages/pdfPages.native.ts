/*
 * Joins the PDF renderer to web views that HiddenPages must mount.
 */
import { askPage } from "./hiddenPages.native";
import { pdfRenderer } from "./pdfRenderer";

export const pdfPages = pdfRenderer(askPage);
