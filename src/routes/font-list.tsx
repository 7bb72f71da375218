export { FontList as default } from "@/components/customise/fonts/FontList";
