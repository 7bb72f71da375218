// Keeps an open book or form while the user signs in. Sheets at the app's root would cover the login page, so a form
// closes and opens again afterwards with the entered values.

import { usePathname } from "expo-router";
import { useEffect, useRef } from "react";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { useOpenSheets } from "./openSheets";
import { closeSheet, openWhenFree } from "./sheetRequests";

type Reopen = () => void;

/** The login page, and the pages that it can open. */
const loginPaths = ["/login", "/verify-email", "/browser"];
export const readerPaths = ["/reader", "/pdf-reader", "/comic-reader"];

const forms = new Set<() => Reopen>();
let visit: { from: string; reopen?: Reopen } | null = null;
/** Registered in place of the closed form, so that automatic sheets keep waiting. */
const closedForm = { isForm: true, isScreenUsable: true };

/** For forms: `keep` saves the entered values and returns a function that reopens the form with them. */
export function useKeptForm(keep: () => Reopen): void {
  const latest = useRef(keep);
  latest.current = keep;
  useEffect(() => {
    const form = () => latest.current();
    forms.add(form);
    return () => void forms.delete(form);
  }, []);
}

/** For the app's root component, which sees every navigation. */
export function useLoginVisit(): void {
  const path = usePathname();
  const last = useRef(path);
  useEffect(() => {
    const from = last.current;
    last.current = path;
    if (loginPaths.includes(path)) {
      if (loginPaths.includes(from) || from === path) return;
      visit = { from, reopen: [...forms].at(-1)?.() };
      if (visit.reopen) useOpenSheets.setState((open) => [...open, closedForm], true);
      closeSheet();
    } else if (visit) {
      const { reopen } = visit;
      const isBack = path === visit.from;
      visit = null;
      const isFree = useManagerStore.getState().currentSheet === "";
      if (isBack && reopen && isFree) reopen();
      useOpenSheets.setState((open) => open.filter((sheet) => sheet !== closedForm), true);
      if (isBack && reopen && !isFree) openWhenFree(reopen);
    }
  }, [path]);
}

/** Returns to the open book or form after signing in. Returns false if there is none. */
export function returnToWork(): boolean {
  if (!visit || !(visit.reopen || readerPaths.includes(visit.from))) return false;
  navigation.back();
  return true;
}
