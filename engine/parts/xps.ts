export { openXps as open } from "../book/xps/xps";
