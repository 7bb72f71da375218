export { openPptx as open } from "../book/pptx/pptx";
