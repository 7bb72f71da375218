export { SortButtonScreen as default } from "@/components/settings/SortButtonScreen";
