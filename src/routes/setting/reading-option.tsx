export { ReadingOption as default } from "@/components/settings/ReadingOption";
