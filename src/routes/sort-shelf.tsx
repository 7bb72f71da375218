export { SortShelfScreen as default } from "@/components/settings/SortShelfScreen";
