// The settings of multi-role speech: the kind of voices, their language, and a voice for each role.

import { FlashList } from "@shopify/flash-list";
import { useReducer, useState } from "react";
import { useWindowDimensions } from "react-native";
import { ListRow } from "@/components/base/ListRow";
import { SearchField } from "@/components/base/SearchField";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import { OptionMenu } from "@/components/options/OptionMenu";
import type { Choice, LinkRow } from "@/components/settings/rows";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { AppSheet } from "@/components/sheets/AppSheet";
import { langToName } from "@/kit/languages/languageCodes";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";
import { castRoles, type Role, roleEngine, roles, storeRoleVoice } from "../voices/roles";
import {
  deviceLanguage,
  nameWithGender,
  shortName,
  sortLanguageList,
  type Voice,
  voicesOfEngine,
} from "../voices/voiceLists";

/**
 * Casts the voices of multi-role speech. Each row stands for a Question, which carries its
 * options, its current answer and what to do with a pick; tapping the row puts the question into
 * state, and that opens the Picker. Role voices are stored in the settings and not in state, so
 * the rows show a new one only after another render, which closing the picker brings about. A
 * change of voice type clears the voices of all roles.
 */
const voiceTypes = [
  { label: "Local voices", value: SYSTEM_ENGINE },
  { label: "AI voices", value: OFFICIAL_ENGINE },
] as const;

/**
 * `title` also serves as the picker's key, so a different question starts with an empty search.
 */
interface Question {
  title: TextKey;
  options: readonly Choice[];
  current: string;
  onPick: (value: string) => void;
}

export function RoleRows() {
  const t = useT();
  // The settings are read at each render.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [question, setQuestion] = useState<Question | null>(null);
  // Null means that no language was chosen, and the device's language is used. An empty string
  // picked in the menu is an answer of its own: `??` lets it through, and voices of all languages
  // are offered.
  const [chosenLanguage, setChosenLanguage] = useState(setting("multiRoleVoiceLanguage") || null);
  const engine = roleEngine();
  const voices = useAsyncValue(() => voicesOfEngine(engine, []), [engine]) ?? [];
  const languages = sortLanguageList(voices);
  // Matches by prefix: if the device's language is "en", the first listed tag that begins with it,
  // such as "en-US", is taken.
  const language = chosenLanguage ?? languages.find((tag) => tag.startsWith(deviceLanguage())) ?? "";
  // Accepts any stored identifier that is not empty, without looking it up, because `voices` is
  // still empty while the list loads.
  const cast = castRoles(voices, (voice) => voice !== "");

  const chooseType = (key: "multiRoleVoiceType", type: string) => {
    // Picking the present type again must not wipe the roles' voices.
    if (type === engine) return;
    ConfigService.setReaderConfig(key, type);
    for (const role of roles) storeRoleVoice(role, "", "");
    toast.plain(t("Please reselect voices for all roles"));
    // Neither the setting nor the roles' voices are React state. The new render reads
    // `roleEngine()` again, and a changed engine reloads the voices.
    redraw();
  };
  const languageQuestion: Question = {
    title: "Voice language",
    options: [
      { label: t("Please select"), value: "", isOwnName: true },
      ...languages.map((value) => ({ label: langToName(value), value, isOwnName: true as const })),
    ],
    current: language,
    onPick(value) {
      ConfigService.setReaderConfig("multiRoleVoiceLanguage", value);
      setChosenLanguage(value);
    },
  };
  const roleQuestion = (role: Role): Question => ({
    title: `${role} voice`,
    options: voices
      .filter((voice) => (!language || voice.language === language) && suits(voice, role))
      .map(optionOf),
    current: cast?.get(role)?.voice ?? "",
    onPick(value) {
      storeRoleVoice(role, value, engine);
      toast.success(t("Setup successful"), { duration: 1_000 });
    },
  });
  // An identifier missing from the list, as while it loads, is shown as it is for AI voices. For
  // device voices the result is empty, and the row asks to select one.
  const nameOf = (identifier: string) => {
    const voice = voices.find((each) => each.identifier === identifier);
    if (voice) return nameWithGender(shortName(voice));
    return engine === SYSTEM_ENGINE ? "" : identifier;
  };
  const row = (asked: Question, answer: string): LinkRow => ({
    title: asked.title,
    value: answer || t("Please select"),
    onPress: () => setQuestion(asked),
  });

  return (
    <>
      <OptionMenu
        title="Voice type"
        mode="multiRoleVoiceType"
        valueList={voiceTypes}
        defaultValue={engine === SYSTEM_ENGINE ? "Local voices" : "AI voices"}
        handleSelect={chooseType}
      />
      <SettingsRows
        rows={[
          row(languageQuestion, language && langToName(language)),
          ...roles.map(roleQuestion).map((asked) => row(asked, nameOf(asked.current))),
        ]}
      />
      {question && <Picker key={question.title} {...question} onClose={() => setQuestion(null)} />}
    </>
  );
}

/**
 * Gender rules a voice out only for the roles Male and Female: a "female" voice is not offered for
 * Male, but one without a gender is offered for every role.
 */
const suits = ({ gender }: Voice, role: Role) =>
  !gender || (role !== "Male" && role !== "Female") || gender === role.toLowerCase();

const optionOf = (voice: Voice): Choice => ({
  label: (voice.family === "Azure" ? "Azure TTS - " : "") + nameWithGender(voice),
  value: voice.identifier,
  isOwnName: true,
});

function Picker({ title, options, current, onPick, onClose }: Question & { onClose: () => void }) {
  const t = useT();
  const { height } = useWindowDimensions();
  const [search, setSearch] = useState("");
  // The option with an empty value stays whatever is searched, so a choice can still be undone.
  // The count below leaves it out.
  const found = options.filter(
    ({ label, value }) => !value || label.toLowerCase().includes(search.toLowerCase()),
  );
  const count = options.filter(({ value }) => value).length;
  const pick = (value: string) => {
    // Stores the answer before closing, as the render caused by closing reads it back.
    onPick(value);
    onClose();
  };
  return (
    <AppSheet title={t(title)} height={height * 0.7} onDismiss={onClose}>
      <SearchField placeholder={t("Search from options", { count })} onChangeText={setSearch} />
      <FlashList
        data={found}
        keyboardShouldPersistTaps="always"
        renderItem={({ item }) => (
          <ListRow label={item.label} isChosen={item.value === current} onPress={() => pick(item.value)} />
        )}
      />
    </AppSheet>
  );
}
