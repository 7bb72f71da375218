export { TabEditor as default } from "@/components/sorting/TabEditor";
