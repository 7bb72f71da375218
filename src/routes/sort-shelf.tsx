export { ShelfEditor as default } from "@/components/settings/ShelfEditor";
