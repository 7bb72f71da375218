// The user shows with a code that an e-mail address is theirs: to sign in, to add it as a login, or to delete the account.

import { useLocalSearchParams, useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useRef, useState } from "react";
import { Keyboard, View as PlainView, ScrollView, StyleSheet } from "react-native";
import { EmailProviders } from "@/kit/account/emailProviders";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { toast } from "@/services/toast";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";
import { View } from "../base/View";
import { SheetTextField } from "../sheets/SheetTextField";
import { openListSheet } from "../sheets/sheetRequests";
import { handleAddLogin, handleDeleteAccount, handleLogin } from "./accountActions";
import { checkEmail, useEmailCode } from "./useEmailCode";

/**
 * In milliseconds. After an accepted press, one that follows 2,000 ms later is refused and one
 * after 3,000 ms passes.
 */
const PRESS_PAUSE = 3_000;
/**
 * An upper bound only: proceed also accepts a shorter code, as long as it isn't empty, and leaves
 * the verdict to the server.
 */
const CODE_LENGTH = 6;

/**
 * Sending a code and using it are separate steps: useEmailCode has the code sent and runs the
 * countdown, while proceed joins address and code and hands them to the action named by the route.
 * One form serves all three operations, which differ in the call that proceed makes and in the
 * look of the last button.
 */
export function VerifyEmailScreen() {
  const t = useT();
  const router = useRouter();
  const { colors } = useTheme();
  const accent = useAccent();
  const { isFromRight } = useLanguage();
  // Set by askForProof when it opens this route. A value that matches none of the three
  // comparisons in proceed makes the button do nothing after its checks.
  const { operation } = useLocalSearchParams();
  const [email, setEmail] = useState("");
  const [code, setCode] = useState("");
  // A ref, because a new time must not cause a render and has to be readable at once by the next
  // press. Starting at 0 lets the first press through.
  const lastPress = useRef(0);
  const { isSending, countdown, isInTerminal, sendVerificationCode } = useEmailCode();

  // Separators in a pasted code are dropped, so "123 456" becomes "123456". Text with seven or
  // more digits is refused as a whole, not cut: the state keeps its old value and the field goes
  // on showing that.
  const changeCode = (text: string) => {
    const digits = text.replace(/\D/g, "");
    if (digits.length <= CODE_LENGTH) setCode(digits);
  };
  const proceed = async () => {
    if (Date.now() - lastPress.current < PRESS_PAUSE) return toast.plain(t("Clicked too fast"));
    // Noted before the first await, so that a double tap can't send the same request twice. A
    // press that stops at an empty field starts the pause as well.
    lastPress.current = Date.now();
    if (!email.trim()) return toast.error(t("Enter your email"));
    if (!code) return toast.error(t("Enter code"));
    const proof = `${email.trim()}#${code}`;
    // On success handleLogin chooses the next screen itself. The callback runs after the device
    // sheet has been confirmed, and empties the code field for the new login that is then needed.
    if (operation === "login") await handleLogin("email", proof, () => setCode(""));
    if (operation === "deleteAccount") await handleDeleteAccount("email", proof);
    // Unlike the other two, handleAddLogin only tells whether it worked, so leaving is up to this
    // screen. After a failure the user stays here with both fields kept. Replacing the route keeps
    // Back from leading to this finished form.
    if (operation === "addLogin" && (await handleAddLogin("email", proof))) {
      Keyboard.dismiss();
      router.replace("/setting/account");
    }
  };
  // The answer of the sheet is not used: the list is there to be read, and choosing a row doesn't
  // fill in the address.
  const showProviders = () =>
    openListSheet({
      title: t("Recommended email providers"),
      list: EmailProviders.map((domain) => ({ label: domain, value: domain, isOwnName: true })),
      target: "supportEmailProviders",
      height: 400,
    });
  const field = { backgroundColor: colors.card, borderColor: colors.notification };
  const isDeleting = operation === "deleteAccount";

  return (
    <View style={styles.screen}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.column}>
        <Text isBold role="heading" style={styles.title}>
          {t("Verify email")}
        </Text>
        <Text style={styles.label}>{t("Email")}</Text>
        <SheetTextField
          placeholder={t("Enter your email")}
          inputMode="email"
          autoComplete="email"
          value={email}
          onChangeText={setEmail}
          onBlur={() => email && checkEmail(email)}
          onSubmitEditing={() => sendVerificationCode(email)}
          style={field}
        />
        <Text style={styles.label}>{t("Verification code")}</Text>
        <PlainView style={styles.line}>
          <SheetTextField
            placeholder={t("Enter code")}
            inputMode="numeric"
            autoComplete="one-time-code"
            value={code}
            onChangeText={changeCode}
            onSubmitEditing={proceed}
            style={[field, styles.code]}
          />
          <Button
            kind="primary"
            label={isSending ? t("Sending...") : countdown > 0 ? `${countdown}s` : t("Send code")}
            disabled={isSending || countdown > 0}
            style={styles.send}
            onPress={() => sendVerificationCode(email)}
          />
        </PlainView>
        {isInTerminal && (
          <Text role="alert" style={[styles.note, { backgroundColor: accent.background }]}>
            {t("This server doesn't send email. Your code is shown in the terminal where the server runs.")}
          </Text>
        )}
        <Button label={t("Recommended email providers")} style={styles.providers} onPress={showProviders} />
        <PlainView style={[styles.line, styles.buttons]}>
          <Button
            label={t("Back")}
            onPress={() => (router.canGoBack() ? router.back() : router.replace("/"))}
          />
          <Button
            kind={isDeleting ? "dangerous" : "primary"}
            icon={isFromRight ? "arrow-left" : "arrow-right"}
            label={t(isDeleting ? "Delete now" : "Continue")}
            style={styles.proceed}
            onPress={proceed}
          />
        </PlainView>
      </ScrollView>
    </View>
  );
}

/**
 * The growing column together with the automatic top margin of the buttons holds them at the
 * bottom edge when the form is shorter than the screen. The reversed row puts the arrow after its
 * label.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: {
    flexGrow: 1,
    width: "100%",
    maxWidth: 480,
    alignSelf: "center",
    gap: 8,
    padding: 20,
    paddingTop: 56,
  },
  title: { fontSize: 26 },
  label: { fontSize: 15, marginTop: 16 },
  line: { flexDirection: "row", alignItems: "center", gap: 12 },
  code: { flex: 1, minWidth: 0 },
  send: { minWidth: 124, maxWidth: "55%" },
  note: { marginTop: 8, padding: 12, borderRadius: 8 },
  providers: { alignSelf: "flex-start", paddingHorizontal: 0 },
  buttons: { marginTop: "auto", paddingTop: 16, justifyContent: "space-between" },
  proceed: { flexDirection: "row-reverse" },
});
