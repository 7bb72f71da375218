export { Browser as default } from "@/components/Browser";
