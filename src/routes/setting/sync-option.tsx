export { SyncOption as default } from "@/components/sync/SyncOption";
