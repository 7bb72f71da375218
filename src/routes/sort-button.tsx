export { FloatingButtonEditor as default } from "@/components/settings/FloatingButtonEditor";
