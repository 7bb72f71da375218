export { openOfd as open } from "../book/ofd/ofd";
