export { openDjvu as open } from "../book/djvu/djvu";
