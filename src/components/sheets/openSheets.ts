// The sheets that are on the screen, whoever has opened them.

import { useEffect } from "react";
import { create } from "zustand";

interface OpenSheet {
  isForm: boolean;
  /** The screen beneath can be pressed all the same. */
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
