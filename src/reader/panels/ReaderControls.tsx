// What a tap on the page brings up in each of the three readers: the bars, the round buttons and the menu sheet. It is
// the last child of a reader's screen.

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
  /** This reader's page "Setting" of the menu sheet. */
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
