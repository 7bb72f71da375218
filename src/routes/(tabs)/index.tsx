export { HomeScreen as default } from "@/components/library/HomeScreen";
