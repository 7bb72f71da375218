import { EmptyGeneralPage } from "@/components/base/EmptyGeneralPage";

export default function ShelfScreen() {
  return <EmptyGeneralPage title="Empty shelf" />;
}
