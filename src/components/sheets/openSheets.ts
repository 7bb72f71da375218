// Tracks all sheets that are currently open.

import { useEffect } from "react";
import { create } from "zustand";

interface OpenSheet {
  isForm: boolean;
  /** The screen behind the sheet can be used while it is open. */
  isScreenUsable: boolean;
}

export const useOpenSheets = create<readonly OpenSheet[]>(() => []);

export const isFormOpen = (): boolean => useOpenSheets.getState().some(({ isForm }) => isForm);

export function useOpenSheet({ isForm, isScreenUsable }: OpenSheet): void {
  useEffect(() => {
    const sheet = { isForm, isScreenUsable };
    useOpenSheets.setState((open) => [...open, sheet], true);
    return () => useOpenSheets.setState((open) => open.filter((other) => other !== sheet), true);
  }, [isForm, isScreenUsable]);
}
