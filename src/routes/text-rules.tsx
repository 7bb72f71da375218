export { TextRulesPage as default } from "@/components/customise/textRules/TextRulesPage";
