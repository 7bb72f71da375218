export { About as default } from "@/components/account/About";
