import { BareScreen } from "@/components/base/BareScreen";

export default function NoteListScreen() {
  return <BareScreen title="Search notes and highlights" />;
}
