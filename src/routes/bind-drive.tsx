export { BindDriveScreen as default } from "@/components/sync/BindDriveScreen";
