export { openPpt as open } from "../book/ppt/ppt";
