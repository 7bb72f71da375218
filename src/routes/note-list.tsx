import { BareScreen } from "@/components/BareScreen";

export default function NoteListScreen() {
  return <BareScreen title="Search notes and highlights" />;
}
