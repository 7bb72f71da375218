export { ScanBookScreen as default } from "@/components/sources/ScanBookScreen";
