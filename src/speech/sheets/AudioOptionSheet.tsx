// The options of read-aloud: speed, sleep timer and multi-role speech. Closing the sheet leads back to the player.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { useTheme } from "expo-router/react-navigation";
import { useRef, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { SettingRow } from "@/components/base/SettingRow";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { Slider } from "@/components/options/Slider";
import { SwitchWrapper } from "@/components/options/SwitchWrapper";
import { AppSheet } from "@/components/sheets/AppSheet";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import type { ReadingSession } from "@/reader/session/readingSession";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { hasRoles } from "../voices/roles";
import { RoleRows } from "./RoleRows";
import { formatSpeed, formatTimerValue, speechSpeedConfig } from "./speechLabels";

/**
 * Shows speed, sleep timer and multi-role speech in one sheet. Speed and timer act on the reader
 * store, which the player's buttons read as well, and the speed is also written to the settings.
 * The multi-role switch is kept per book, as a book key in a list of the settings, and is mirrored
 * in local state so that the role rows and the sheet height follow at once.
 */
const CHIP = 52;
const GAP = 8;

export function AudioOptionSheet({ session: { book } }: { session: ReadingSession }) {
  const t = useT();
  const isAuthed = useManagerStore((state) => state.isAuthed);
  // The list is read only on mount. After that this state is the sheet's sole view of it, so
  // `switchRoles` has to change both together.
  const [isMultiRole, setMultiRole] = useState(() => hasRoles(book.key));
  const switchRoles = (value: string) => {
    if (value === "yes") ConfigService.setListConfig(book.key, "multiRoleVoiceBooks");
    else ConfigService.deleteListConfig(book.key, "multiRoleVoiceBooks");
    setMultiRole(value === "yes");
  };
  return (
    <AppSheet
      title={t("Speech options")}
      isTitleHidden
      height={isMultiRole ? 600 : 380}
      onDismiss={backToPlayer}
    >
      <BottomSheetScrollView contentContainerStyle={styles.content}>
        <Speed />
        <SleepTimer />
        {isAuthed && (
          <SwitchWrapper
            title="AI multi-role speech"
            subtitle="Use AI to analyze books, with different characters reading aloud in different voices"
            mode="isMultiRoleSpeech"
            value={isMultiRole}
            handleSwitch={switchRoles}
          />
        )}
        {isMultiRole && <RoleRows />}
      </BottomSheetScrollView>
    </AppSheet>
  );
}

function backToPlayer(): void {
  const { currentSheet, setCurrentSheet } = useManagerStore.getState();
  // Checked at the moment of dismissal: if another sheet, or none, has been set by then, that
  // stands and the player is not opened over it.
  if (currentSheet === "audioOptionSheet") setCurrentSheet("audioPlayerSheet");
}

function Speed() {
  const { colors } = useTheme();
  const speed = useReaderStore((state) => state.speechSpeed);
  const row = useRef<ScrollView>(null);
  // Runs on layout and not on a choice, so tapping a chip does not move the row under the finger.
  const showChosen = () => {
    // Compared as numbers, because the list holds strings such as "1.0". A speed that is not in
    // the list gives -1, which the next line turns into the start of the row.
    const place = speechSpeedConfig.findIndex(({ value }) => Number(value) === speed);
    // Leaves three chips before the chosen one. A chip and its gap take 52 + 8 = 60, so speed 2,
    // at place 7, scrolls to (7 - 3) * 60 = 240. This holds only while no label makes a chip wider
    // than CHIP.
    row.current?.scrollTo({ x: Math.max(0, place - 3) * (CHIP + GAP), animated: false });
  };
  const choose = (value: string) => {
    // The setting takes the string of the list, the store a number.
    ConfigService.setReaderConfig("speechSpeed", value);
    useReaderStore.getState().setSpeechSpeed(Number(value));
  };
  return (
    <>
      <SettingRow title="Speech speed">
        <Text>{formatSpeed(speed)}</Text>
      </SettingRow>
      <ScrollView ref={row} horizontal onLayout={showChosen} contentContainerStyle={styles.chips}>
        {speechSpeedConfig.map(({ label, value }) => {
          const isChosen = Number(value) === speed;
          return (
            <Touchable
              key={value}
              aria-current={isChosen}
              onPress={() => choose(value)}
              style={[styles.chip, { backgroundColor: isChosen ? colors.text : colors.background }]}
            >
              <Text isBold={isChosen} style={{ fontSize: 13, color: isChosen ? colors.card : colors.text }}>
                {label}
              </Text>
            </Touchable>
          );
        })}
      </ScrollView>
    </>
  );
}

function SleepTimer() {
  const t = useT();
  const seconds = useReaderStore((state) => state.timerValue);
  const { startTimer, stopTimer, setTimerValue } = useReaderStore.getState();
  // Follows the finger during a drag. The countdown is stopped first, so that it does not run
  // against the value being set. The store counts in seconds: 15 minutes become 900. Letting go
  // above zero starts the timer, at zero it stays stopped.
  const hold = (minutes: number) => {
    stopTimer();
    setTimerValue(minutes * 60);
  };
  return (
    <>
      <SettingRow title="Set timer">
        <Text>{formatTimerValue(seconds)}</Text>
      </SettingRow>
      <View style={styles.slider}>
        <Slider
          label={t("Set timer")}
          value={seconds / 60}
          minValue={0}
          maxValue={90}
          step={5}
          unit="min"
          followsPress
          onDrag={hold}
          onCommit={(minutes) => (minutes > 0 ? startTimer(minutes * 60) : hold(0))}
        />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: 20, paddingBottom: 12 },
  chips: { gap: GAP, paddingBottom: 10 },
  chip: {
    minWidth: CHIP,
    height: CHIP,
    borderRadius: CHIP / 2,
    alignItems: "center",
    justifyContent: "center",
  },
  slider: { flexDirection: "row" },
});
