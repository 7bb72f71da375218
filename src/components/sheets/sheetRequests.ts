// Opens the app-wide sheets. A request, the emptied answer and the sheet's name go into the store in one update, so that
// nobody sees a new question with an old answer.

import {
  type InputSheetRequest,
  type ListSheetRequest,
  type SheetEntry,
  useManagerStore,
} from "@/stores/managerStore";
import type { SheetName } from "@/stores/sheetName";
import { isFormOpen, useOpenSheets } from "./openSheets";

export const listSheetName = "generalListSheet";
export const inputSheetName = "generalInputSheet";

/** Lets the user choose from a list. Gives the chosen entry, or null when the sheet was left without a choice. */
export function openListSheet(
  request: Omit<ListSheetRequest, "defaultValue" | "isDismiss"> & Partial<ListSheetRequest>,
): Promise<SheetEntry | null> {
  const asked: ListSheetRequest = { defaultValue: "", isDismiss: true, ...request };
  useManagerStore.setState({
    sheetValue: null,
    sheetListConfig: asked,
    sheetValueTarget: asked.target,
    currentSheet: listSheetName,
  });
  return answerOfSheet(
    asked.target,
    (state) => state.currentSheet === listSheetName && state.sheetListConfig === asked,
  );
}

/** Waits for the entry that an open sheet puts into `sheetValue`; null when it was left without a choice. */
export function answerOfSheet(
  target: string,
  isOpen: (state: ReturnType<typeof useManagerStore.getState>) => boolean,
): Promise<SheetEntry | null> {
  return new Promise((resolve) => {
    const stop = useManagerStore.subscribe((state) => {
      const answer = state.sheetValueTarget === target ? state.sheetValue : null;
      if (!answer && isOpen(state)) return;
      stop();
      // One answer counts once.
      if (answer) useManagerStore.setState({ sheetValue: null, sheetValueTarget: "" });
      resolve(answer);
    });
  });
}

/** Asks "Confirm" or "Cancel". `title` is the question in the user's language, `target` the name of this question. */
export async function openConfirmSheet(
  title: string,
  target: string,
  height = 200,
  text?: string,
): Promise<boolean> {
  const list = [
    { label: "Confirm", value: "yes" },
    { label: "Cancel", value: "no" },
  ];
  const answer = await openListSheet({ title, text, list, target, height });
  return answer?.value === "yes";
}

/** Shows a form. Its `handleConfirm` gets what was entered, and calls `closeSheet` when that was good. */
export function openInputSheet(request: InputSheetRequest): void {
  useManagerStore.setState({ sheetInputConfig: request, currentSheet: inputSheetName });
}

/**
 * For a sheet that comes by itself: it waits for the end of what the user is doing in another one, such as an import or
 * a note. Returns the way to give it up.
 */
export function openWhenFree(open: () => void): () => void {
  const tryToOpen = () => {
    // Another one that has waited may have been quicker.
    if (useManagerStore.getState().currentSheet !== "" || isFormOpen()) return;
    stop();
    open();
  };
  const subscriptions = [useManagerStore.subscribe(tryToOpen), useOpenSheets.subscribe(tryToOpen)];
  const stop = () => {
    for (const end of subscriptions) end();
  };
  tryToOpen();
  return stop;
}

export function closeSheet(): void {
  useManagerStore.setState({ currentSheet: "" });
}

/** For a sheet that has moved away: another one may have opened meanwhile. */
export function closeSheetNamed(name: SheetName): void {
  if (useManagerStore.getState().currentSheet === name) closeSheet();
}

/** For a sheet that opens by its name. */
export function useNamedSheet(name: SheetName): { isShown: boolean; close: () => void } {
  const isShown = useManagerStore((state) => state.currentSheet === name);
  return { isShown, close: () => closeSheetNamed(name) };
}
