export { TabEditor as default } from "@/components/settings/TabEditor";
