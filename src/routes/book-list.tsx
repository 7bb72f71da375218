export { BookListScreen as default } from "@/components/library/BookListScreen";
