export { ShelfEditor as default } from "@/components/sorting/ShelfEditor";
