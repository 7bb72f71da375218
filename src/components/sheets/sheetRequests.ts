// Opens the app-wide sheets. The request, the cleared result and the sheet's name are written to the store in one
// update, so that no component sees a new request with an old result.

import {
  type InputSheetRequest,
  type ListSheetRequest,
  type SheetAnswer,
  useManagerStore,
} from "@/stores/managerStore";
import type { SheetName } from "@/stores/sheetName";
import { isFormOpen, useOpenSheets } from "./openSheets";

export const listSheetName = "generalListSheet";
export const inputSheetName = "generalInputSheet";

/**
 * Lets the user choose from a list. Resolves to the selected entry, or to null if the sheet was closed without a
 * choice.
 */
export function openListSheet(
  request: Omit<ListSheetRequest, "defaultValue" | "isDismiss"> & Partial<ListSheetRequest>,
): Promise<SheetAnswer | null> {
  const asked: ListSheetRequest = { defaultValue: "", isDismiss: true, ...request };
  useManagerStore.setState({
    sheetValue: null,
    sheetListConfig: asked,
    sheetValueTarget: asked.target,
    currentSheet: listSheetName,
  });
  return waitForSheetResult(
    asked.target,
    (state) => state.currentSheet === listSheetName && state.sheetListConfig === asked,
  );
}

/**
 * Waits for the result that an open sheet stores in `sheetValue`. Resolves to null if it was closed without a choice.
 */
export function waitForSheetResult(
  target: string,
  isOpen: (state: ReturnType<typeof useManagerStore.getState>) => boolean,
): Promise<SheetAnswer | null> {
  return new Promise((resolve) => {
    const stop = useManagerStore.subscribe((state) => {
      const answer = state.sheetValueTarget === target ? state.sheetValue : null;
      if (!answer && isOpen(state)) return;
      stop();
      // Cleared, so that the result is not used twice.
      if (answer) useManagerStore.setState({ sheetValue: null, sheetValueTarget: "" });
      resolve(answer);
    });
  });
}

/** Asks for confirmation. `title` is the translated question, `target` identifies the request. */
export async function openConfirmSheet(
  title: string,
  target: string,
  height = 200,
  text?: string,
): Promise<boolean> {
  const list = [
    { label: "Confirm", value: "yes" },
    { label: "Cancel", value: "no" },
  ] as const;
  const answer = await openListSheet({ title, text, list, target, height });
  return answer?.value === "yes";
}

/** Opens a form. `handleConfirm` receives the values, and calls `closeSheet` if they are valid. */
export function openInputSheet(request: InputSheetRequest): void {
  useManagerStore.setState({ sheetInputConfig: request, currentSheet: inputSheetName });
}

/**
 * Opens a sheet that the user has not asked for. It waits until the user has finished with the current sheet, such as
 * an import or a note. Returns a function that cancels it.
 */
export function openWhenFree(open: () => void): () => void {
  const tryToOpen = () => {
    // Another waiting sheet may have opened first.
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

/** Clears `currentSheet` after a sheet has closed, unless another sheet has opened meanwhile. */
export function closeSheetNamed(name: SheetName): void {
  if (useManagerStore.getState().currentSheet === name) closeSheet();
}

/** The state of a sheet that is opened by setting `currentSheet` to its name. */
export function useNamedSheet(name: SheetName): { isShown: boolean; close: () => void } {
  const isShown = useManagerStore((state) => state.currentSheet === name);
  return { isShown, close: () => closeSheetNamed(name) };
}
