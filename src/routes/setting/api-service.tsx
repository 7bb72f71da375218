export { APIService as default } from "@/plugins/settings/APIService";
