// Warns before the account is deleted, and asks with which login the user will show that it is theirs.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { StyleSheet } from "react-native";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../base/Button";
import { Illustration } from "../base/Illustration";
import { Text } from "../base/Text";
import { themes } from "../base/themes";
import { AppSheet } from "../sheets/AppSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { openListSheet, useNamedSheet } from "../sheets/sheetRequests";
import { askForProof } from "./accountActions";
import { loginOptionsWithout } from "./loginOptions";

/**
 * Explains what deleting the account means, then lets the user pick one of the bound logins as
 * proof of identity. Nothing is deleted here: the sheet ends by calling askForProof with the
 * action "deleteAccount", and the Account screen acts on that same action when a provider's login
 * returns to it.
 */
export function DeleteAccountSheet() {
  const t = useT();
  const { isShown, close } = useNamedSheet("deleteAccountSheet");
  if (!isShown) return null;
  // Read at each render. Only users who sync see the paragraph about their cloud data, and the
  // sheet is then 100 higher, 630 and not 530, to hold it.
  const isSynced = isOn("isEnableVeldoSync");

  // Runs in three steps, each of which can end it: get the logins, let the user choose one, ask
  // for the proof. The store is read at the press and not subscribed to, as nothing on the sheet
  // displays the logins.
  const start = async () => {
    const { loginOptionList, fetchLoginOptionList } = useManagerStore.getState();
    // A list that is already loaded is used as it stands, and the server is asked only when there
    // is none. If the fetch gives none either, the sheet stays open and the button can be pressed
    // again.
    const logins = loginOptionList ?? (await fetchLoginOptionList());
    if (!logins) return;
    // Offers only what the user can prove: with Google and e-mail bound, GitHub is not in the
    // list. Apple is left out even when it is bound.
    const list = loginOptionsWithout("apple").filter(({ value }) =>
      logins.some(({ provider }) => provider === value),
    );
    const title = t("Select a way to verify your identity");
    const answer = await openListSheet({ title, list, target: "verifyIdentity", height: 350 });
    // A list closed without a choice gives no answer, so the search finds nothing and no proof is
    // asked for. Looking the value up again also yields an option whose value has the provider's
    // type.
    const chosen = list.find(({ value }) => value === answer?.value);
    if (chosen) await askForProof(chosen.value, "deleteAccount");
  };
  return (
    <AppSheet
      title={t("Delete account permanently")}
      height={isSynced ? 630 : 530}
      canDrag={false}
      onDismiss={close}
    >
      <BottomSheetScrollView contentContainerStyle={styles.content}>
        <Illustration icon="user-x" />
        <Text style={styles.text}>
          {t(
            "Before deleting your account, we will verify your identity. Upon successful verification, your account will be permanently deleted immediately and you will be automatically logged out.",
          )}
        </Text>
        {isSynced && (
          <Text style={styles.text}>
            {t(
              "Your reading progress, notes, highlights, bookmarks, and other data will be deleted from our cloud. Anything that is not on one of your devices will be lost.",
            )}
          </Text>
        )}
        <Text isBold style={[styles.text, { color: themes.default.text }]}>
          {t(
            "After the account is deleted, all login methods bound to this account will be permanently prohibited from registering and using our services. If you only wish to unbind the login methods, please do not proceed.",
          )}
        </Text>
      </BottomSheetScrollView>
      <SheetButtons>
        <Button label={t("Cancel")} onPress={close} />
        <Button kind="dangerous" label={t("Start deleting")} onPress={start} />
      </SheetButtons>
    </AppSheet>
  );
}

const styles = StyleSheet.create({
  content: { padding: 20, gap: 16 },
  text: { fontSize: 15 },
});
