// Short messages over the screen. Everybody calls these; the root of the app shows them.

import { shorten } from "@/kit/text/bookTexts";

export type ToastKind = "plain" | "success" | "error" | "loading";

export interface Toast {
  id: string;
  kind: ToastKind;
  text: string;
  /** Milliseconds on the screen; a loading toast stays until another takes its id. */
  duration: number;
}

export interface ToastOptions {
  /** A toast with the same id takes the place of the one that is shown. */
  id?: string;
  duration?: number;
}

type Show = (toast: Toast) => void;

/** Sent while the app starts, before anything can show them. */
const early: Toast[] = [];
let show: Show = (toast) => early.push(toast);
let hide: (id: string) => void = () => {};
let counter = 0;

export const toast = {
  plain: (text: string, options?: ToastOptions): string => send("plain", text, 3_000, options),
  success: (text: string, options?: ToastOptions): string => send("success", text, 3_000, options),
  error: (text: string, options?: ToastOptions): string => send("error", text, 4_000, options),
  loading: (text: string, options?: ToastOptions): string =>
    send("loading", text, Number.POSITIVE_INFINITY, options),
  dismiss: (id: string): void => hide(id),
};

/** The app's root hands in the display. */
export function setToastDisplay(display: { show: Show; hide: (id: string) => void }): void {
  show = display.show;
  hide = display.hide;
  for (const toast of early.splice(0)) show(toast);
}

/** While nothing may show them. Errors wait for the next display; the rest is of no use later. */
export function holdToasts(): void {
  hide = () => {};
  show = (toast) => toast.kind === "error" && early.push(toast);
}

function send(kind: ToastKind, text: string, duration: number, options: ToastOptions = {}): string {
  counter += 1;
  const id = options.id ?? `toast-${counter}`;
  // A server's message can be of any length, and something else than text.
  show({ id, kind, text: shorten(String(text), 1_000), duration: options.duration ?? duration });
  return id;
}
