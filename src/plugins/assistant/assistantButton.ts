// The round button that opens the assistant.

import { isOn } from "@/kit/settings/setting";
import { AIIcon } from "@/reader/panels/AIIcon";
import type { FloatingButton } from "@/reader/ReaderFloatingButton";
import { openAssistant } from "@/reader/selection/selectionActions";

export const assistantButton: FloatingButton = {
  title: "AI assistant",
  theme: "default",
  Icon: AIIcon,
  press: () => void openAssistant(""),
  // The user's own model answers without an account.
  isOffered: (isAuthed) => isAuthed || isOn("isEnableAIAssistance"),
};
