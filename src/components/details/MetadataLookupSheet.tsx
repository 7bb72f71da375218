// Searches for a book's metadata on the account server by title and author. The selected result is copied to the edit
// form.

import { useCallback, useEffect, useRef, useState } from "react";
import { ActivityIndicator, FlatList, StyleSheet, useWindowDimensions, View } from "react-native";
import type { BookMetadataItem } from "@/kit/account/readerReplies";
import { i18n, useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { getBookMetadata } from "@/services/account/readerApi";
import { toast } from "@/services/toast";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { AppSheet } from "../sheets/AppSheet";
import { FormTextField, useForm } from "../sheets/formFields";
import type { FoundMetadata } from "./bookForm";
import { MetadataResult } from "./MetadataResult";
import { metadataOfItem } from "./metadataItem";

interface MetadataLookupSheetProps {
  /** The initial search terms. */
  name: string;
  author: string;
  onApply: (metadata: FoundMetadata) => void;
  onDismiss: () => void;
}

/**
 * Opening the sheet starts a search with the given terms, and the fields or the button start
 * further ones. `results` has three states: null while waiting, an empty array for nothing found
 * or nothing searched yet, and a filled array for the list.
 */
export function MetadataLookupSheet({ name, author, onApply, onDismiss }: MetadataLookupSheetProps) {
  const t = useT();
  const { height } = useWindowDimensions();
  // Keeps the terms of the first render. As the object stays the same one across renders, the
  // effect that depends on it searches at opening and not again when the parent renders.
  const [first] = useState({ name, author });
  const query = useForm(() => first);
  /** Null while a search is running. */
  const [results, setResults] = useState<readonly BookMetadataItem[] | null>([]);
  // The expanded item itself, compared by identity. Opening another one collapses it.
  const [opened, setOpened] = useState<BookMetadataItem | null>(null);
  // Starts with a controller that belongs to no search, so that `abort()` can be called without a
  // null check.
  const latest = useRef(new AbortController());

  const search = useCallback(async ({ name, author }: typeof first) => {
    // Blank terms leave the current results alone. An author without a name passes this check, and
    // is then turned down with a toast in `findBooks`.
    if (!`${name}${author}`.trim()) return;
    latest.current.abort();
    latest.current = new AbortController();
    // Taken into a local constant because `latest.current` may belong to a newer search once the
    // reply arrives.
    const { signal } = latest.current;
    setResults(null);
    const found = await findBooks(name, author, signal);
    // An aborted search has been replaced or its sheet is gone. Without this check, a slow reply
    // to old terms could overwrite the newer results or end their loading state.
    if (!signal.aborted) setResults(found);
  }, []);
  // The ref is read when the cleanup runs, so it is the newest search that is aborted on
  // unmounting.
  useEffect(() => () => latest.current.abort(), []);
  useEffect(() => void search(first), [search, first]);

  const field = (key: keyof typeof first, placeholder: TextKey) => (
    <FormTextField
      form={query}
      name={key}
      placeholder={t(placeholder)}
      enterKeyHint="search"
      onSubmitEditing={() => search(query.getState())}
      style={styles.field}
    />
  );
  return (
    <AppSheet title={t("Get metadata")} height={height * 0.85} onDismiss={onDismiss}>
      <View style={styles.row}>{field("name", "Book name")}</View>
      <View style={styles.row}>
        {field("author", "Author")}
        <Button kind="primary" label={t("Search")} onPress={() => search(query.getState())} />
      </View>
      <FlatList
        data={results}
        keyExtractor={(_item, place) => String(place)}
        renderItem={({ item }) => (
          <MetadataResult
            item={item}
            isOpen={item === opened}
            onToggle={() => setOpened(item === opened ? null : item)}
            onUse={() => {
              onApply(metadataOfItem(item));
              onDismiss();
            }}
          />
        )}
        ListEmptyComponent={
          <View style={styles.empty}>
            {!results && <ActivityIndicator aria-hidden />}
            <Text>{results ? t("Empty") : `${t("Loading")}...`}</Text>
          </View>
        }
        contentContainerStyle={styles.list}
        keyboardShouldPersistTaps="handled"
      />
    </AppSheet>
  );
}

/** Shows the reason if there are no results. */
async function findBooks(
  name: string,
  author: string,
  signal: AbortSignal,
): Promise<readonly BookMetadataItem[]> {
  if (!name) {
    toast.error(i18n.t("Please enter the book name"));
    return [];
  }
  const reply = await getBookMetadata(name, author, signal);
  // A missing reply or another code gives an empty list without a toast from here.
  if (reply?.code !== 200) return [];
  // Only absent data is reported with a toast. An empty array is returned as it is, and the sheet
  // shows "Empty" for it.
  if (!reply.data) toast.error(i18n.t("No metadata found"));
  return reply.data ?? [];
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 8, paddingHorizontal: 20, paddingBottom: 10 },
  field: { flex: 1, minWidth: 0 },
  list: { gap: 10, paddingHorizontal: 20, paddingBottom: 20 },
  empty: { flexDirection: "row", justifyContent: "center", gap: 8, padding: 32, opacity: 0.7 },
});
