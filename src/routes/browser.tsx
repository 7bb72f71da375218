export { Browser as default } from "@/shell/Browser";
