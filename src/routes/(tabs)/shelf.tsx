import { EmptyPage } from "@/components/EmptyPage";
import { useT } from "@/locales/i18n";

export default function ShelfScreen() {
  const t = useT();
  return <EmptyPage title={t("Empty shelf")} />;
}
