// Asks for a name and makes an empty collection of it.

import { useRef, useState } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { CollectionUtil } from "@/kit/library/collectionUtil";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { Button } from "../base/Button";
import { AppSheet } from "../sheets/AppSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { SheetTextField } from "../sheets/SheetTextField";

const collectionUtil = new CollectionUtil(ConfigService);

/**
 * The typed name is kept in state through `onChangeText`, and the ref serves only to focus the
 * field once the sheet has opened.
 */
export function CreateCollectionSheet({ onClose }: { onClose: () => void }) {
  const t = useT();
  const [name, setName] = useState("");
  const field = useRef<TextInput>(null);
  // Runs for the button and for the keyboard's submit key. Only a successful creation closes the
  // sheet; otherwise it stays open with the typed name, so that it can be corrected.
  const handleCreateConfirm = () => {
    if (collectionUtil.createCollection(name)) return onClose();
    // `createCollection` refuses empty and existing names alike, so the reason is worked out here:
    // "  " is reported as required, "Novels" as already existing.
    const problem = name.trim() ? "Collection name already exists" : "Collection name is required";
    toast.plain(t(problem), { id: "collectionName" });
  };
  return (
    <AppSheet
      title={t("Create collection")}
      height={300}
      onOpen={() => field.current?.focus()}
      onDismiss={onClose}
    >
      <View style={styles.form}>
        <SheetTextField
          ref={field}
          placeholder={t("Collection name")}
          maxLength={100}
          onChangeText={setName}
          onSubmitEditing={handleCreateConfirm}
        />
      </View>
      <SheetButtons>
        <Button label={t("Cancel")} onPress={onClose} />
        <Button kind="primary" label={t("Confirm")} onPress={handleCreateConfirm} />
      </SheetButtons>
    </AppSheet>
  );
}

/**
 * The form takes the free height, which keeps the buttons at the bottom of the sheet.
 */
const styles = StyleSheet.create({ form: { flex: 1, paddingHorizontal: 20 } });
