export { MenuLayoutScreen as default } from "@/components/settings/MenuLayoutScreen";
