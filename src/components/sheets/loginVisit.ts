// Who signs in out of a book or a form finds it again as it was left. Forms at the app's root would hide the login page:
// they step aside, and open again with what was typed.

import { usePathname } from "expo-router";
import { useEffect, useRef } from "react";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { useOpenSheets } from "./openSheets";
import { closeSheet, openWhenFree } from "./sheetRequests";

type Reopen = () => void;

/** The login page, and where it leads for a while. */
const visited = ["/login", "/verify-email", "/browser"];
export const readerPaths = ["/reader", "/pdf-reader", "/comic-reader"];

const forms = new Set<() => Reopen>();
let visit: { from: string; reopen?: Reopen } | null = null;
/** Stands for the form that has stepped aside: what waits for its end goes on waiting. */
const aside = { isForm: true, isScreenUsable: true };

/** `keep` takes what has been typed, and gives the way to open the form again with it. */
export function useKeptForm(keep: () => Reopen): void {
  const latest = useRef(keep);
  latest.current = keep;
  useEffect(() => {
    const form = () => latest.current();
    forms.add(form);
    return () => void forms.delete(form);
  }, []);
}

/** For the app's root, which sees every change of screen. */
export function useLoginVisit(): void {
  const path = usePathname();
  const last = useRef(path);
  useEffect(() => {
    const from = last.current;
    last.current = path;
    if (visited.includes(path)) {
      if (visited.includes(from) || from === path) return;
      visit = { from, reopen: [...forms].at(-1)?.() };
      if (visit.reopen) useOpenSheets.setState((open) => [...open, aside], true);
      closeSheet();
    } else if (visit) {
      const { reopen } = visit;
      const isBack = path === visit.from;
      visit = null;
      const isFree = useManagerStore.getState().currentSheet === "";
      if (isBack && reopen && isFree) reopen();
      useOpenSheets.setState((open) => open.filter((sheet) => sheet !== aside), true);
      if (isBack && reopen && !isFree) openWhenFree(reopen);
    }
  }, [path]);
}

/** For whoever has just signed in. False when neither a book nor a form waits. */
export function returnToWork(): boolean {
  if (!visit || !(visit.reopen || readerPaths.includes(visit.from))) return false;
  navigation.back();
  return true;
}
