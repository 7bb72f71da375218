export { ImportCloudScreen as default } from "@/components/sources/cloud/ImportCloudScreen";
