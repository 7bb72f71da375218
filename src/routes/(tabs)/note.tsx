export { NoteScreen as default } from "@/components/notes/NoteScreen";
