export { TabLayoutScreen as default } from "@/components/settings/TabLayoutScreen";
