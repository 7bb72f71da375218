// The screen for choosing the voice of read-aloud: from the device, the account server, or the user's own services.

import { FlashList } from "@shopify/flash-list";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useMemo, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { ChipRow } from "@/components/base/ChipRow";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { EmptyGeneralPage } from "@/components/base/EmptyGeneralPage";
import { ListRow } from "@/components/base/ListRow";
import { MaterialIcons } from "@/components/base/MaterialIcons";
import { ScreenHeader } from "@/components/base/ScreenHeader";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { useAccent } from "@/components/base/themes";
import { useAsyncValue } from "@/components/base/useAsyncValue";
import { View as Screen } from "@/components/base/View";
import { speech } from "@/device/sound/speech";
import { deviceModel } from "@/device/system/system";
import { langToName } from "@/kit/languages/languageCodes";
import { ConfigService } from "@/kit/settings/configService";
import { getDeviceBrandInfo } from "@/kit/util/getDeviceBrandInfo";
import { i18n, useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { ensureServerAllowed } from "../player/clipFiles";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";
import { usePreview } from "./usePreview";
import {
  customVoices,
  deviceVoices,
  nameWithGender,
  noDeviceVoices,
  serverVoices,
  sortLanguageList,
  type Voice,
} from "./voiceLists";
import { dropVoiceQuestion, voiceWasChosen } from "./voiceQuestion";

/**
 * Offers voices from three sources, one to a tab, and makes the tapped one the voice of
 * read-aloud. Device voices are loaded whenever the app comes to the front, official ones when
 * their tab opens, and custom ones are derived from the plugin store. For each source undefined
 * means still loading, and an empty list means that nothing was found. A choice is written to the
 * settings, then the reader store is told to fetch it, and `voiceWasChosen` is called last.
 */
const tabs = ["Local", "Official", "Custom"] as const;
type Tab = (typeof tabs)[number];

export function VoiceListScreen() {
  const t = useT();
  const [tab, setTab] = useState(firstTab);
  const { local, openSettings } = useDeviceVoices();
  const plugins = usePluginStore((state) => state.ttsPlugins);
  const custom = useMemo(() => customVoices(plugins), [plugins]);
  // Set by `serverVoices` through the callback it is given, and shown as the reason when the
  // official list is empty.
  const [serverFailure, setServerFailure] = useState("");
  // Asks the server only when its tab is open, as not every user has one.
  const official = useAsyncValue(
    async () => (tab === "Official" ? serverVoices(setServerFailure) : undefined),
    [tab],
  );
  // `official` is undefined while another tab is open, which does no harm: only the open tab's
  // list is picked here, and the loading animation depends on that one alone.
  const voices = { Local: local, Official: official, Custom: custom }[tab];
  useEffect(() => {
    void usePluginStore.getState().fetchPlugins();
    // Returned as the effect's cleanup, so it runs when the screen goes away, whether or not a
    // voice was chosen.
    return dropVoiceQuestion;
  }, []);

  const empty = {
    Local: "Can't get any voices, please click more button to switch TTS engine",
    Official: "Empty",
    Custom: "No TTS APIs added yet",
  } as const;
  return (
    <Screen style={styles.screen}>
      <ScreenHeader title={t("Select TTS voice")}>
        <Button label={t("More")} onPress={openSettings} />
      </ScreenHeader>
      <View style={styles.column}>
        <View role="tablist" style={styles.tabs}>
          {tabs.map((name) => (
            <TabTitle key={name} name={name} isChosen={name === tab} onPress={() => setTab(name)} />
          ))}
        </View>
        {!voices && <CircleAnimation title={t("Voice loading, please wait...")} />}
        {voices?.length === 0 && (
          <EmptyGeneralPage title={empty[tab]} reason={tab === "Official" ? serverFailure : ""} />
        )}
        {!!voices?.length && <Voices key={tab} voices={voices} />}
      </View>
    </Screen>
  );
}

/**
 * Opens the tab to which the current voice belongs. An engine that is neither the system's nor the
 * official one counts as custom.
 */
function firstTab(): Tab {
  const { speechEngine } = useReaderStore.getState();
  if (speechEngine !== SYSTEM_ENGINE) return speechEngine === OFFICIAL_ENGINE ? "Official" : "Custom";
  // The built-in voices of these phones are known not to work.
  const { isOPPO, isOnePlus } = getDeviceBrandInfo([deviceModel.brand, deviceModel.name]);
  // Reached only with the system engine, so a user of these phones who has already chosen an
  // official or custom voice keeps that tab.
  return isOPPO || isOnePlus ? "Official" : "Local";
}

/**
 * Loads the device's voices, again whenever the app comes to the front. Undefined until the device has answered, []
 * after a timeout.
 */
function useDeviceVoices() {
  const [local, setLocal] = useState<Voice[]>();
  const isInFront = useManagerStore((state) => state.appState === "active");
  // A ref, because it has to last until the app is back in front but should not cause a render.
  const wasInSettings = useRef(false);
  useEffect(() => {
    if (!isInFront) return;
    if (wasInSettings.current) toast.success(i18n.t("Please restart app after switch voice engine"));
    // Cleared at once, so that the next return to the app, from elsewhere, does not repeat the
    // message.
    wasInSettings.current = false;
    // Ends the loading animation if the device does not answer within ten seconds. A list that is
    // already known is kept, and an answer that comes later still replaces the empty one. Leaving
    // the front cancels the timer, and coming back starts a new one.
    const watchdog = setTimeout(() => setLocal((known) => known ?? []), 10_000);
    void deviceVoices().then(setLocal);
    return () => clearTimeout(watchdog);
  }, [isInFront]);
  const openSettings = async () => {
    // The result decides who speaks next: if true, the effect above shows its message on return;
    // if not, the hint appears right away.
    wasInSettings.current = await speech.openSettings();
    if (!wasInSettings.current) toast.plain(i18n.t(noDeviceVoices), { id: "voices", duration: 8_000 });
  };
  return { local, openSettings };
}

function TabTitle({ name, isChosen, onPress }: { name: Tab; isChosen: boolean; onPress: () => void }) {
  const t = useT();
  const { colors } = useTheme();
  return (
    <Touchable
      role="tab"
      aria-label={t(name)}
      aria-selected={isChosen}
      onPress={onPress}
      style={[styles.tab, !isChosen && styles.dimmed]}
    >
      <Text isBold={isChosen} style={styles.tabTitle}>
        {t(name)}
      </Text>
      {name === "Official" && <MaterialIcons name="star-four-points" size={12} color={colors.text} />}
    </Touchable>
  );
}

/**
 * Mounted with the tab as its key, so the wanted language starts again from the stored one in each
 * tab.
 */
function Voices({ voices }: { voices: readonly Voice[] }) {
  const t = useT();
  const accent = useAccent();
  const { speechVoice, speechEngine, speechLanguage } = useReaderStore();
  const languages = useMemo(() => sortLanguageList(voices), [voices]);
  const [wanted, setWanted] = useState(speechLanguage);
  // `wanted` itself stays as it is when the list lacks it. With "fr-FR" wanted and only "de-DE"
  // and "en-US" sorted in that order, "de-DE" is shown, but French returns as soon as a reloaded
  // list has it. Without any voices the result is empty.
  const language = languages.includes(wanted) ? wanted : (languages[0] ?? "");
  const [previewed, preview] = usePreview();

  const renderVoice = ({ item }: { item: Voice }) => {
    const label = (item.family ? `${item.family} - ` : "") + nameWithGender(item);
    // All three must agree, so a voice with the same identifier in another engine or language is
    // not marked as chosen.
    const isChosen =
      item.identifier === speechVoice && item.engine === speechEngine && item.language === speechLanguage;
    // Compares the object and not the identifier, so only the very row that was started shows the
    // pause icon. Pressing it then passes null instead of a voice.
    const sounds = item === previewed;
    return (
      <View style={styles.row}>
        <ListRow
          label={label}
          isChosen={isChosen}
          color={isChosen ? accent.text : undefined}
          onPress={() => choose(item)}
          style={styles.label}
        />
        <Button
          kind="icon"
          icon={sounds ? "pause" : "play"}
          label={`${t(sounds ? "Pause" : "Play")}: ${label}`}
          onPress={() => preview(sounds ? null : item)}
        />
      </View>
    );
  };
  return (
    <>
      <ChipRow
        title={t("Select language")}
        target="selectLanguage"
        values={languages}
        current={language}
        labelOf={langToName}
        onChoose={setWanted}
      />
      <FlashList
        key={language}
        data={voices.filter((voice) => voice.language === language)}
        renderItem={renderVoice}
      />
    </>
  );
}

function choose({ identifier, language, engine }: Voice): void {
  // Comes before the first write, so a refusal leaves the former voice fully in place.
  if (engine === OFFICIAL_ENGINE && !ensureServerAllowed()) return;
  ConfigService.setReaderConfig("speechVoice", identifier);
  // A voice without a language is stored as "en-US", so this setting is not left empty.
  ConfigService.setReaderConfig("speechLanguage", language || "en-US");
  ConfigService.setReaderConfig("speechEngine", engine);
  // The fetch calls are given no values, so the settings must be complete before them.
  const { fetchSpeechEngine, fetchSpeechVoice, fetchSpeechLanguage } = useReaderStore.getState();
  fetchSpeechEngine();
  fetchSpeechVoice();
  fetchSpeechLanguage();
  toast.success(i18n.t("Setup successful"), { id: "setVoice" });
  // Comes last, so that whatever waits for the choice finds the settings written and the store
  // already told.
  voiceWasChosen();
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { flex: 1, width: "100%", maxWidth: 720, alignSelf: "center" },
  tabs: { flexDirection: "row", justifyContent: "center", marginBottom: 8 },
  tab: { flexDirection: "row", alignItems: "center", gap: 3, minHeight: 44, paddingHorizontal: 16 },
  tabTitle: { fontSize: 16 },
  dimmed: { opacity: 0.5 },
  row: { flexDirection: "row", alignItems: "center", paddingEnd: 18 },
  label: { flex: 1 },
});
