import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";

/** Changes the interface language and shows the result in a toast. */
export async function selectLanguage(code: string): Promise<void> {
  try {
    await i18n.changeLanguage(code);
    toast.success(i18n.t("Modification successful"));
  } catch (error) {
    console.error("The texts could not be loaded", error);
    toast.error(i18n.t("Operation failed"));
  }
}
