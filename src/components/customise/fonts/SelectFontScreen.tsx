// Searches the catalogue of web fonts and requests a font's details from the account server. It does not install fonts.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import {
  type FamilyFilter,
  type FontFamily,
  FontLanguageSubsets,
  filterFamilies,
  fontTypes,
  loadFontFamilyCatalogue,
} from "@/kit/config/fonts/fontFamilies";
import { ConfigService } from "@/kit/settings/configService";
import { i18n, useT } from "@/locales/i18n";
import { getReaderRequest } from "@/services/account/readerApi";
import { Button } from "../../base/Button";
import { EmptyGeneralPage } from "../../base/EmptyGeneralPage";
import { ListRow } from "../../base/ListRow";
import { useGoBack } from "../../base/ScreenHeader";
import { SearchField } from "../../base/SearchField";
import { Text } from "../../base/Text";
import { useAccent } from "../../base/themes";
import { useAsyncValue } from "../../base/useAsyncValue";
import { PageFrame, pageColumn } from "../../settings/PageFrame";
import { openListSheet } from "../../sheets/sheetRequests";

/**
 * Lets the user narrow a catalogue of font families by text, language and type, choose one and
 * import its details. These two entries drive both the filter buttons and the list sheets they
 * open; `field` names the part of the filter state that an answer changes. The filter state is
 * applied to the whole catalogue at each render, and the chosen family is kept apart from it.
 * Importing writes the family's name and the server's answer to the config, then leaves the
 * screen.
 */
const filters = [
  {
    field: "subset",
    label: "Filter by language",
    title: "Select language",
    target: "fontLang",
    list: FontLanguageSubsets,
  },
  {
    field: "type",
    label: "Filter by type",
    title: "Select font type",
    target: "fontCategory",
    list: fontTypes,
  },
] as const;

/**
 * Uses `PageFrame` with its own `FlatList` so that a long catalogue is rendered in portions as the
 * user scrolls.
 */
export function SelectFontScreen() {
  const t = useT();
  const goBack = useGoBack();
  const { colors } = useTheme();
  const accent = useAccent();
  // Has no value until the catalogue is loaded. Until then the count is 0 and the list is empty,
  // but "No results found" is held back, since it needs `all` to be set.
  const all = useAsyncValue(loadFontFamilyCatalogue, []);
  // An empty string means that this part does not filter; the buttons take the accent colour only
  // for a non-empty value.
  const [filter, setFilter] = useState<FamilyFilter>({ search: "", subset: "", type: "" });
  // The chosen family's name, "" for none, which keeps the import button disabled. It survives a
  // change of the filter, so a family that is no longer listed can still be imported.
  const [chosen, setChosen] = useState("");
  const [isAsking, setAsking] = useState(false);

  // Opens the sheet for one filter with the present value preselected. Labels that the
  // translations do not know are marked with `isOwnName`.
  const ask = async ({ field, title, target, list }: (typeof filters)[number]) => {
    const answer = await openListSheet({
      title: t(title),
      list: list.map(({ label, value }) =>
        i18n.knows(label) ? { label, value } : { label, value, isOwnName: true },
      ),
      target,
      defaultValue: filter[field],
      height: 480,
    });
    // Closing the sheet without an answer keeps the filter. The update merges into the latest
    // state, so an answer for "subset" leaves `search` and `type` as they are.
    if (answer) setFilter((before) => ({ ...before, [field]: answer.value }));
  };
  // The name joins the "customFont" list before the request is sent. The screen closes only after
  // the answer has been stored as "fontInfo".
  const importFamily = async () => {
    setAsking(true);
    ConfigService.setListConfig(chosen, "customFont");
    ConfigService.setReaderConfig("fontInfo", await getReaderRequest().getGoogleFont(chosen));
    goBack();
  };

  return (
    <PageFrame
      title="Add font"
      action={<Button label={t("Import")} disabled={!chosen} isBusy={isAsking} onPress={importFamily} />}
    >
      <View style={styles.column}>
        <SearchField
          placeholder={t("Search in fonts", { count: all?.length ?? 0 })}
          onChangeText={(search) => setFilter((before) => ({ ...before, search }))}
        />
        <View style={styles.filters}>
          {filters.map((each) => (
            <Button
              key={each.field}
              label={t(each.label)}
              color={filter[each.field] ? accent.text : colors.text}
              onPress={() => ask(each)}
              style={[styles.filter, { backgroundColor: colors.card }]}
            />
          ))}
        </View>
        <FlatList
          data={filterFamilies(all ?? [], filter)}
          keyExtractor={({ family }: FontFamily) => family}
          renderItem={({ item: { family } }: { item: FontFamily }) => (
            <ListRow
              label={family}
              isChosen={family === chosen}
              color={family === chosen ? accent.text : undefined}
              onPress={() => setChosen(family)}
            />
          )}
          ListEmptyComponent={all && <EmptyGeneralPage title="No results found" height={400} />}
          initialNumToRender={24}
          keyboardShouldPersistTaps="handled"
        />
        <Text style={styles.note}>{t("Provided by Google Fonts")}</Text>
      </View>
    </PageFrame>
  );
}

/**
 * `flex` comes after the shared column style so that it takes precedence. The column fills the
 * frame, and the list scrolls between the filters and the note.
 */
const styles = StyleSheet.create({
  column: { ...pageColumn, flex: 1 },
  filters: { flexDirection: "row", gap: 10, marginHorizontal: 20, marginBottom: 6 },
  filter: { flex: 1 },
  note: { padding: 12, fontSize: 13, textAlign: "center", opacity: 0.7 },
});
