// Lets the user choose the app's font, or leads to the screen for adding fonts.

import { useRouter } from "expo-router";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { PickerSheet } from "../sheets/PickerSheet";
import { selectSystemFont } from "./appearance";

/**
 * Offers the user's own fonts in a sheet, after two rows that lead to other screens and one for
 * the default font. The routes of those screens serve as the values of their rows, so one callback
 * can tell navigation from the choice of a font.
 */
const addFont = "/font-list";
const featuredFonts = "/featured-font";

export function SystemFontSheet({ onClose }: { onClose: () => void }) {
  const t = useT();
  const router = useRouter();
  const { systemFont, customFonts, fontList } = useManagerStore();
  // Ids without an entry in customFonts are left out. A font with an empty label is listed under
  // its id.
  const fonts = fontList.filter((id) => customFonts[id]);
  const pick = (value: string) => {
    // Only the two routes navigate; any other value is taken as a font id. The promise can be
    // dropped, because selectSystemFont reports its own failures.
    if (value === addFont || value === featuredFonts)
      router.push({ pathname: value, params: { targetPath: "/setting/appearance" } });
    else void selectSystemFont(value);
  };
  return (
    <PickerSheet
      title={t("System font")}
      rows={[
        { value: addFont, label: t("Add font") },
        { value: featuredFonts, label: t("Download featured fonts") },
        { value: "", label: t("Default font family") },
        ...fonts.map((id) => ({ value: id, label: customFonts[id]?.label || id })),
      ]}
      current={systemFont}
      onPick={pick}
      onClose={onClose}
    />
  );
}
