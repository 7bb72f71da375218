// Who explains a word, translates a passage and answers questions in place of the account server.

import { useEffect, useState } from "react";
import { OptionMenu } from "@/components/options/OptionMenu";
import { type Choice, switchRow } from "@/components/settings/rows";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { DictPluginList, TransPluginList } from "@/kit/integrations/outsideApps";
import { ConfigService } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { modelOfTask, noModelTexts } from "../answers/aiModels";
import { pluginName } from "./servicePlugins";

/**
 * The keys are the task names that `modelOfTask` and `noModelTexts` take. `toggle` switches the
 * section on, `mode` names the setting that stores the choice, and `own` is the entry that stands
 * for the user's own AI model instead of another app or service.
 */
const sections = {
  aiDict: {
    toggle: switchRow(
      "isEnableDict",
      "Enable thirdparty dictionary",
      "Enable thirdparty dictionary like Mdict to get the meaning of the word you selected",
    ),
    mode: "defaultDictionary",
    title: "Select default dictionary",
    subtitle: "Please make sure you have installed the selected thirdparty dictionary app on your device",
    own: { label: "Custom AI Dictionary", value: "custom-ai-dict-plugin" },
  },
  aiTranslate: {
    toggle: switchRow(
      "isEnableTrans",
      "Enable thirdparty translator",
      "Enable thirdparty translator like Google Translate to get the meaning of the sentence you selected",
    ),
    mode: "defaultTranslator",
    title: "Select default translator",
    subtitle: "Please make sure you have installed the selected thirdparty translator app on your device",
    own: { label: "Custom AI Translation", value: "custom-ai-trans-plugin" },
  },
  aiAssistance: {
    toggle: switchRow(
      "isEnableAIAssistance",
      "Enable thirdparty AI assistance",
      "Enable thirdparty AI assistance with your own model to ask questions about the current chapter",
    ),
    mode: "defaultAIAssistance",
    title: "Select default AI assistance",
    subtitle:
      "Please make sure you have configured the selected thirdparty AI assistance model in AI service",
    own: { label: "Custom AI Assistance", value: "custom-ai-assistance-plugin" },
  },
} as const;

/**
 * The added translation services come from the store, so they join the translator menu once
 * `fetchPlugins` has loaded them. The other two menus have fixed entries.
 */
export function LookupChoices() {
  const { translationPlugins, fetchPlugins } = usePluginStore();
  useEffect(() => void fetchPlugins(), [fetchPlugins]);
  // The stored choice is the record's key, while the label is a finished name from `pluginName`
  // and not a text key, hence `isOwnName`.
  const services = translationPlugins.map((record) => ({
    label: pluginName(record),
    value: record.key,
    isOwnName: true as const,
  }));
  return (
    <>
      <Section task="aiDict" others={DictPluginList} />
      <Section task="aiTranslate" others={[...services, ...TransPluginList]} />
      <Section task="aiAssistance" others={[]} />
    </>
  );
}

/**
 * One switch and, while it is on, one menu. The switch changes `isOpen`, and the menu hands each
 * choice to `choose`, which either stores it or refuses it.
 */
function Section({ task, others }: { task: keyof typeof sections; others: readonly Choice[] }) {
  const { toggle, mode, title, subtitle, own } = sections[task];
  const t = useT();
  // The setting is read once, at the first render. After that `onSwitch` keeps this state in step
  // with the switch.
  const [isOpen, setOpen] = useState(() => isOn(toggle.mode));
  // A choice that was not taken must not stay in the menu.
  const [chosen, setChosen] = useState(() => ({ value: setting(mode), refusals: 0 }));
  // The menu's current label is looked up in this list by value. A stored choice that is no longer
  // in it, such as the key of a deleted service, finds no entry and is shown as "Please select".
  const valueList: Choice[] = [{ label: "Please select", value: "" }, own, ...others];

  const choose = (_mode: string, value: string) => {
    // Only the own entry depends on a configured model. With "custom-ai-dict-plugin" chosen and no
    // model for `aiDict`, the user gets the text for that task and the choice is refused. Outside
    // apps and added services are not checked here.
    const lacksModel = value === own.value && !modelOfTask(task);
    if (lacksModel) toast.error(t(noModelTexts[task]));
    // `refusals` is the menu's React key. Raising it, say from 0 to 1, makes React mount a new
    // menu that starts from `defaultValue` again, while `value` keeps the last accepted choice.
    // Without the new key the menu could go on showing the refused entry.
    if (lacksModel || !value) return setChosen({ ...chosen, refusals: chosen.refusals + 1 });
    // The setting is written before the store fetches its defaults, so that they are read from the
    // new value. Both fetches run whichever section has changed.
    ConfigService.setReaderConfig(mode, value);
    setChosen({ ...chosen, value });
    useReaderStore.getState().fetchDefaultDictionary();
    useReaderStore.getState().fetchDefaultTranslator();
    toast.success(t("Modification successful"));
  };

  return (
    <>
      <SettingsRows rows={[toggle]} onSwitch={(_mode, value) => setOpen(value === "yes")} />
      {isOpen && (
        <OptionMenu
          key={chosen.refusals}
          {...{ title, subtitle, mode, valueList }}
          defaultValue={valueList.find(({ value }) => value === chosen.value)?.label ?? "Please select"}
          handleSelect={choose}
        />
      )}
    </>
  );
}
