export { AIService as default } from "@/plugins/settings/AIService";
