export { openChm as open } from "../book/chm/chm";
