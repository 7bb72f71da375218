import { i18n } from "@/locales/i18n";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";

/** What somebody without an account gets from a button that needs one. */
export function askToSignIn(): void {
  toast.error(i18n.t("Authorization failed, please login again"), { id: "session" });
  navigation.push("/login");
}
