// The controls that a tap on the page brings up in all three readers: bars, floating buttons and the menu sheet. Render
// it last, so that it lies on top.

import type { CurrentReader } from "@/services/library/currentReader";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { type FloatingButtons, ReaderFloatingButton } from "../ReaderFloatingButton";
import { ReaderTheme } from "../ReaderTheme";
import { ReaderActionSheet } from "./bars/ReaderActionSheet";
import { ReaderHeaderButton } from "./bars/ReaderHeaderButton";
import { ReaderMenuSheet, type SettingsPage } from "./ReaderMenuSheet";

interface ReaderControlsProps {
  route: CurrentReader["route"];
  /** The "Setting" page of the menu sheet, which differs between the readers. */
  Settings: SettingsPage;
  floatingButtons?: FloatingButtons;
}

export function ReaderControls({ route, Settings, floatingButtons }: ReaderControlsProps) {
  const sheet = useManagerStore((state) => state.currentSheet);
  const isHidden = useReaderStore((state) => state.isHideFloatingButton);
  return (
    <ReaderTheme>
      {!isHidden && <ReaderHeaderButton route={route} />}
      <ReaderFloatingButton more={floatingButtons} />
      {sheet === "readerMenuSheet" && <ReaderMenuSheet Settings={Settings} />}
      {(sheet === "readerActionSheet" || sheet === "readerMenuSheet") && <ReaderActionSheet route={route} />}
    </ReaderTheme>
  );
}
