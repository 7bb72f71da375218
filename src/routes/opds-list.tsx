export { OPDSListScreen as default } from "@/components/sources/opds/OPDSListScreen";
