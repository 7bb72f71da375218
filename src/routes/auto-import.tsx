export { AutoImportScreen as default } from "@/components/sources/AutoImportScreen";
