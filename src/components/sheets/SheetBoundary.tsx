// Around sheets that open by their name: one that cannot be drawn closes and says so.

import { type ReactNode, useEffect } from "react";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { Boundary } from "../base/Boundary";

export function SheetBoundary({ children }: { children: ReactNode }) {
  const name = useManagerStore((state) => state.currentSheet);
  return (
    <Boundary of={name} instead={<Closing />}>
      {children}
    </Boundary>
  );
}

function Closing() {
  useEffect(() => {
    // An import shows by its files, whatever the current sheet is.
    useManagerStore.setState({ currentSheet: "", addBookConfigs: null });
    toast.error(i18n.t("This can't be shown"));
  }, []);
  return null;
}
