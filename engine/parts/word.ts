export { openWord as open } from "../book/word/wordBook";
