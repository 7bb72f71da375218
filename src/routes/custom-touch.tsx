export { CustomTouchScreen as default } from "@/components/customise/CustomTouchScreen";
