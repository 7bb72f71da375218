// The actions of the selection menu, except for highlighting, which the menu does itself.

import { Linking } from "react-native";
import { startTextActivity } from "@/device/exchange/textActivity";
import {
  DictPluginList,
  type OutsideApp,
  outsideAppLink,
  TransPluginList,
} from "@/kit/integrations/outsideApps";
import type { SelectedMenuItem } from "@/kit/settings/selectedMenu";
import { isOn, setting } from "@/kit/settings/setting";
import { i18n, labelText } from "@/locales/i18n";
import { navigation } from "@/services/navigation";
import { copyText, shareOrCopyText } from "@/services/passText";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import type { SheetName } from "@/stores/sheetName";
import { WebViewUtil } from "../bridge/webViewUtil";
import { closeSelection } from "./notes";

const open = (sheet: SheetName) => useManagerStore.getState().setCurrentSheet(sheet);

/**
 * What `lookUp` needs for each kind: the app's own sheet, the setting that turns on the user's own
 * choice, the setting that holds this choice, the outside apps to choose from, and the hints for
 * an incomplete setup. `as const` keeps the exact names, which the typed setting functions can
 * then check.
 */
const lookups = {
  dictionary: {
    sheet: "dictionarySheet",
    isOwnChoice: "isEnableDict",
    choice: "defaultDictionary",
    apps: DictPluginList,
    ai: {
      plugin: "custom-ai-dict-plugin",
      model: "aiDictModel",
      hint: "Please set up your custom AI dictionary model",
    },
    hint: "Please select a thirdparty dictionary",
  },
  translate: {
    sheet: "translationSheet",
    isOwnChoice: "isEnableTrans",
    choice: "defaultTranslator",
    apps: TransPluginList,
    ai: {
      plugin: "custom-ai-trans-plugin",
      model: "aiTranslateModel",
      hint: "Please set up your custom AI translation model",
    },
    hint: "Please select a thirdparty translator",
  },
} as const;

type Action = (text: string) => void | Promise<void>;

/**
 * The type requires an entry for each menu key except "highlight", so a new menu item without an
 * action does not compile.
 */
export const selectionActions: Record<Exclude<SelectedMenuItem["key"], "highlight">, Action> = {
  // Ignores the text it is given, as the note editor reads the selection from the store.
  note() {
    open("addNoteSheet");
    closeSelection();
  },
  copy(text) {
    closeSelection();
    return copyText(text);
  },
  share(text) {
    closeSelection();
    return shareOrCopyText(text);
  },
  dictionary: (text) => lookUp("dictionary", text),
  translate: (text) => lookUp("translate", text),

  "read-from-here"(text) {
    const { selectedSentence, setAudioStartSentence } = useReaderStore.getState();
    // Prefers the whole sentence around the selection as the starting point, and falls back to the
    // selected text if there is none.
    setAudioStartSentence(selectedSentence || text);
    closeSelection();
    open("audioPlayerSheet");
  },

  "ask-ai"(text) {
    // The selection is kept if the assistant could not open, so the user can try again after
    // changing the settings.
    if (openAssistant(`${text}\n`)) closeSelection();
  },
};

/** Opens the assistant with a draft question. Returns false if something has to be set up or allowed first. */
export function openAssistant(draft: string): boolean {
  const hasOwn = isOn("isEnableAIAssistance");
  // Needs both the plugin as the chosen assistant and a model for it; either one alone leads to
  // the message below.
  const isSetUp =
    setting("defaultAIAssistance") === "custom-ai-assistance-plugin" && setting("aiAssistanceModel");
  if (hasOwn && !isSetUp) {
    toast.success(
      i18n.t(
        "Please make sure you have configured the selected thirdparty AI assistance model in AI service",
      ),
    );
    return false;
  }
  // Asked only when the user has no assistant of their own. One that is set up opens even with
  // this setting on.
  if (!hasOwn && isOn("isDisableAI")) {
    open("allowThirdSheet");
    return false;
  }
  // The draft and mode are in the store before the sheet opens, so it finds them on its first
  // render.
  useReaderStore.setState({ aiToolDraft: draft, aiToolMode: "ask", isHideFloatingButton: true });
  // The text arrives after the sheet has opened.
  WebViewUtil.getChapterText(useReaderStore.getState().webviewRef);
  open("aiToolSheet");
  return true;
}

/**
 * Ends in one of four ways: a sheet in the app, the AI settings, an outside app, or a hint that
 * nothing has been chosen. Only the outside app closes the selection.
 */
async function lookUp(kind: keyof typeof lookups, text: string): Promise<void> {
  const { sheet, isOwnChoice, choice, apps, ai, hint } = lookups[kind];
  if (isOn("isDisableAI")) return open("allowThirdSheet");
  if (!isOn(isOwnChoice)) return open(sheet);
  const chosen = setting(choice);
  if (chosen === ai.plugin) {
    // A custom AI plugin answers in the same sheet as the built-in service, but only once a model
    // is set. Otherwise the user is told so and taken to the screen for it.
    if (setting(ai.model)) return open(sheet);
    toast.success(i18n.t(ai.hint));
    return navigation.push("/setting/ai-service");
  }
  const { translationPlugins } = usePluginStore.getState();
  // Translation plugins also show their result in the app's sheet, so they are looked for before
  // the outside apps. Dictionaries have no such step.
  if (kind === "translate" && translationPlugins.some(({ key }) => key === chosen)) return open(sheet);
  const app = apps.find(({ value }) => value === chosen);
  if (app) return handOver(app, text);
  // Reached if the choice is empty or matches no known app.
  toast.success(i18n.t(hint));
}

async function handOver(app: OutsideApp, text: string): Promise<void> {
  closeSelection();
  const link = app.appUrl && outsideAppLink(app, text);
  // Apps of type "intent" are started with the text itself and with a link if they have an
  // `appUrl`; the others are opened through a link that contains the text.
  const started = app.type === "intent" ? startTextActivity({ ...app, link }, text) : openAddress(app, text);
  // Turns a rejection into false, so that an app that reports failure and one whose start throws
  // end in the same message.
  const isStarted = await started.catch((error) => {
    console.error("An error occurred", error);
    return false;
  });
  if (!isStarted) toast.error(`${i18n.t("App not installed")}: ${labelText(app)}`);
}

/**
 * Resolves to true or rejects, never to false; `handOver` catches the rejection.
 */
async function openAddress(app: OutsideApp, text: string): Promise<boolean> {
  // Fails if the app is not installed. `canOpenURL` cannot tell for every app.
  await Linking.openURL(outsideAppLink(app, text));
  return true;
}
