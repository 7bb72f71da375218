export { Reader as default } from "@/reader/Reader";
