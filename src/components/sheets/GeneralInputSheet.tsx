// The app-wide sheet for short forms. The values are passed to the request's `handleConfirm`, which closes the sheet if
// they are valid.

import { type Ref, useRef, useState } from "react";
import { Linking, ScrollView, StyleSheet, type TextInput, View } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import { websitePage } from "@/services/account/serverRegion";
import {
  type InputEntry,
  type InputSheetRequest,
  type InputValues,
  useManagerStore,
} from "@/stores/managerStore";
import { Button } from "../base/Button";
import { Text } from "../base/Text";
import { AppSheet } from "./AppSheet";
import { checkParams } from "./checkParams";
import { useKeptForm } from "./loginVisit";
import { SheetButtons } from "./SheetButtons";
import { SheetTextField } from "./SheetTextField";
import { inputSheetName, openInputSheet } from "./sheetRequests";
import { useRequestKey } from "./useRequestKey";

export function GeneralInputSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === inputSheetName);
  const request = useManagerStore((state) => state.sheetInputConfig);
  const key = useRequestKey(request ?? noRequest);
  return isShown && request ? <InputSheet key={key} request={request} /> : null;
}
const noRequest = {};

function InputSheet({ request }: { request: InputSheetRequest }) {
  const t = useT();
  // Kept in a ref, because state would be one render behind if the user presses Enter right after the last letter.
  const values = useRef(defaultValues(request.inputs));
  const [isBusy, setBusy] = useState(false);
  const first = useRef<TextInput>(null);
  const isFocused = useRef(false);
  useKeptForm(() => () => {
    const inputs = request.inputs.map((input) => ({
      ...input,
      defaultValue: values.current[input.key] ?? input.defaultValue,
    }));
    openInputSheet({ ...request, inputs });
  });

  const close = () => {
    const { currentSheet, sheetInputConfig, setCurrentSheet } = useManagerStore.getState();
    // Another sheet may have opened during the closing animation.
    if (currentSheet === inputSheetName && sheetInputConfig === request) setCurrentSheet("");
  };
  const run = async (handle: InputSheetRequest["handleTest"]) => {
    if (isBusy || !checkParams(values.current, request.inputs)) return;
    setBusy(true);
    try {
      await handle?.(values.current);
    } finally {
      setBusy(false);
    }
  };
  const cancel = () => {
    useManagerStore.getState().setSheetValueTarget("");
    close();
  };

  return (
    <AppSheet
      title={request.title}
      height={request.height}
      isForm
      onOpen={() => {
        // The user may have chosen another field during the opening animation.
        if (!isFocused.current) first.current?.focus();
      }}
      onDismiss={close}
    >
      <ScrollView contentContainerStyle={styles.form} keyboardShouldPersistTaps="handled">
        {request.inputs.map((input, place) => (
          <FormField
            key={input.key}
            ref={place === 0 ? first : undefined}
            input={input}
            hasExamples={!!request.isShowTest}
            onFocus={() => {
              isFocused.current = true;
            }}
            onChange={(text) => {
              values.current = { ...values.current, [input.key]: entered(input, text) };
            }}
            onSubmit={() => run(request.handleConfirm)}
          />
        ))}
      </ScrollView>
      <SheetButtons>
        {request.isShowTest && ConfigService.getReaderConfig("lang")?.startsWith("zh") && (
          <Button label={t("Need help")} onPress={() => openHelp("/add-source")} />
        )}
        {request.requiresAuth && <Button label={t("Tutorial")} onPress={() => openHelp("/add-thirdparty")} />}
        {request.isShowTest && (
          <Button label={t("Test")} isBusy={isBusy} onPress={() => run(request.handleTest)} />
        )}
        <Button label={t("Cancel")} onPress={cancel} />
        <Button
          kind="primary"
          label={t("Confirm")}
          isBusy={isBusy}
          onPress={() => run(request.handleConfirm)}
        />
      </SheetButtons>
    </AppSheet>
  );
}

/** Trims the value, except for passwords, which may end with a space. */
const entered = ({ key }: InputEntry, text: string): string => (key === "password" ? text : text.trim());

function defaultValues(inputs: readonly InputEntry[]): InputValues {
  const given = inputs.flatMap(({ key, defaultValue }) =>
    defaultValue === undefined ? [] : [[key, defaultValue]],
  );
  return Object.fromEntries(given);
}

function openHelp(path: string): void {
  void Linking.openURL(`${websitePage(path)}?referer=app`);
}

interface FormFieldProps {
  ref?: Ref<TextInput>;
  input: InputEntry;
  hasExamples: boolean;
  onFocus: () => void;
  onChange: (text: string) => void;
  onSubmit: () => void;
}

function FormField({ ref, input, hasExamples, onFocus, onChange, onSubmit }: FormFieldProps) {
  const t = useT();
  const lines = input.numberOfLines ?? 1;
  const isMultiline = lines > 1;
  return (
    <View style={styles.entry}>
      <SheetTextField
        ref={ref}
        defaultValue={input.defaultValue}
        placeholder={t(input.placeholder)}
        onFocus={onFocus}
        onChangeText={onChange}
        onSubmitEditing={isMultiline ? undefined : onSubmit}
        secureTextEntry={input.isPassword}
        multiline={isMultiline}
        numberOfLines={lines}
        style={isMultiline && styles.multiline}
      />
      {hasExamples && input.example && <Text style={styles.hint}>{`${t("Example")}: ${input.example}`}</Text>}
      {input.note && <Text style={styles.hint}>{`${t("Tips")}: ${t(input.note)}`}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({
  form: { paddingHorizontal: 20, paddingBottom: 8, gap: 12 },
  entry: { gap: 4 },
  multiline: { textAlignVertical: "top" },
  hint: { fontSize: 12, opacity: 0.7 },
});
