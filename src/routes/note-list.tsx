export { NoteListScreen as default } from "@/components/notes/NoteListScreen";
