// Shown below an answer: a waiting indicator, or the reason for a failure and a button to try again.

import Feather from "@expo/vector-icons/Feather";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { dangerColor } from "@/components/base/themes";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { navigation } from "@/services/navigation";
import type { Answer, Lack } from "./answerCycle";
import { LoadingDots } from "./LoadingDots";

/** The settings pages where the missing account or model can be added. */
const ways: Record<Lack, readonly (readonly [title: TextKey, path: string])[]> = {
  account: [
    ["Member login", "/login"],
    ["Thirdparty service", "/setting/thirdparty-service"],
  ],
  model: [["AI service", "/setting/ai-service"]],
};

/**
 * A failure takes precedence over the waiting indicator, even if the answer is still marked as
 * running or has some text. Its message is shown as it is, without a lookup in the catalogues, so
 * it must arrive ready to read.
 */
export function AnswerStatus({ answer, onRetry }: { answer: Answer; onRetry: () => void }) {
  const t = useT();
  // If an account or a model is lacking, links to the settings replace the button for another try,
  // which would meet the same lack. The first way is the primary button: for `account`, "Member
  // login" stands out and "Thirdparty service" does not.
  if (answer.failure) {
    return (
      <View>
        <View style={styles.row}>
          <Feather name="alert-triangle" size={18} color={dangerColor} />
          <Text role="alert" style={styles.failure}>
            {answer.failure}
          </Text>
          {!answer.lack && <Button label={t("Try again")} onPress={onRetry} />}
        </View>
        {answer.lack && (
          <View style={styles.ways}>
            {ways[answer.lack].map(([title, path], place) => (
              <Button
                key={path}
                kind={place === 0 ? "primary" : undefined}
                label={t(title)}
                onPress={() => navigation.push(path)}
              />
            ))}
          </View>
        )}
      </View>
    );
  }
  // The indicator only bridges the time until the first text arrives. After that, and once an
  // answer has ended without a failure, nothing is shown.
  if (!answer.isRunning || answer.text) return null;
  return (
    <View role="status" style={styles.row}>
      <LoadingDots />
      <Text style={styles.waiting}>{t("Thinking, please wait...")}</Text>
    </View>
  );
}

/**
 * `flex: 1` lets a long failure message wrap between the icon and the button.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 10 },
  ways: { flexDirection: "row", flexWrap: "wrap", gap: 8, marginTop: 12 },
  waiting: { fontSize: 16 },
  failure: { flex: 1, fontSize: 15 },
});
