import { EmptyGeneralPage } from "@/components/EmptyGeneralPage";

export default function NoteScreen() {
  return <EmptyGeneralPage title="Empty note list" />;
}
