export { WifiTransferScreen as default } from "@/components/sources/WifiTransferScreen";
