export { redirectSystemPath } from "@/shell/pathOfLink";
