// Over a form, for what needs an account: says so before anything is sent, and shows the way.

import { ScrollView } from "react-native";
import { useT } from "@/locales/i18n";
import { navigation } from "@/services/navigation";
import { ListRow } from "../base/ListRow";
import { AppSheet } from "../sheets/AppSheet";

export function SignInSheet({ onClose }: { onClose: () => void }) {
  const t = useT();
  const signIn = () => {
    onClose();
    navigation.push("/login");
  };
  return (
    <AppSheet title={t("Please sign in to use this feature")} height={200} onDismiss={onClose}>
      <ScrollView>
        <ListRow icon="user" label={t("Member login")} leadsOn onPress={signIn} />
        <ListRow icon="x" label={t("Cancel")} onPress={onClose} />
      </ScrollView>
    </AppSheet>
  );
}
