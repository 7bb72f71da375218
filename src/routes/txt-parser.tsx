export { TxtParserPage as default } from "@/components/customise/TxtParserPage";
