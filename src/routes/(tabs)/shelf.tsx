import { EmptyGeneralPage } from "@/components/EmptyGeneralPage";

export default function ShelfScreen() {
  return <EmptyGeneralPage title="Empty shelf" />;
}
