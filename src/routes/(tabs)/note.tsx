import { EmptyGeneralPage } from "@/components/base/EmptyGeneralPage";

export default function NoteScreen() {
  return <EmptyGeneralPage title="Empty note list" />;
}
