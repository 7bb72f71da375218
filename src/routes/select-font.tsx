export { SelectFontScreen as default } from "@/components/customise/fonts/SelectFontScreen";
