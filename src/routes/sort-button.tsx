export { FloatingButtonEditor as default } from "@/components/sorting/FloatingButtonEditor";
