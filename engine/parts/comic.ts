export { openComic as open } from "../book/comic/comic";
