export { ShelfScreen as default } from "@/components/shelves/ShelfScreen";
