// The app-wide sheet for short forms. The values are passed to the request's `handleConfirm`, which closes the sheet if
// they are valid.

import { type Ref, useRef, useState } from "react";
import { Linking, ScrollView, StyleSheet, type TextInput, View } from "react-native";
import type { StoreApi } from "zustand";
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
import { FormTextField, useForm } from "./formFields";
import { useKeptForm } from "./loginVisit";
import { SheetButtons } from "./SheetButtons";
import { inputSheetName, openInputSheet } from "./sheetRequests";
import { useRequestKey } from "./useRequestKey";

/**
 * Mounted only while the store names this sheet and holds a request. The key belongs to the
 * request object, so a second request gets a fresh form even if the sheet's name has not changed
 * in between.
 */
export function GeneralInputSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === inputSheetName);
  const request = useManagerStore((state) => state.sheetInputConfig);
  // Hooks have to run on every render, and the key is looked up in a WeakMap, which accepts no
  // null. `noRequest` fills in until there is a request.
  const key = useRequestKey(request ?? noRequest);
  return isShown && request ? <InputSheet key={key} request={request} /> : null;
}
/**
 * Shared by all renders, because a new object each time would be counted as a new request.
 */
const noRequest = {};

function InputSheet({ request }: { request: InputSheetRequest }) {
  const t = useT();
  // The start values are read once per mount. Later changes reach the form only through its
  // fields.
  const form = useForm(() => typedAtFirst(request.inputs));
  const [isBusy, setBusy] = useState(false);
  const first = useRef<TextInput>(null);
  // A ref, since a change of focus does not need another render.
  const isFocused = useRef(false);
  // The outer function reads the values when the form has to make way for the login page, the
  // inner one opens the form again afterwards. The copied request is a new object, so it gets a
  // new key and its form starts with the kept values as defaults.
  useKeptForm(() => () => {
    const values = enteredValues(request.inputs, form.getState());
    const inputs = request.inputs.map((input) => ({ ...input, defaultValue: values[input.key] }));
    openInputSheet({ ...request, inputs });
  });

  // The name alone is not enough: a newer input request has the same name, and must not be closed
  // by the older sheet. Comparing the request object tells them apart.
  const close = () => {
    const { currentSheet, sheetInputConfig, setCurrentSheet } = useManagerStore.getState();
    // Another sheet may have opened during the closing animation.
    if (currentSheet === inputSheetName && sheetInputConfig === request) setCurrentSheet("");
  };
  // Shared by Test, Confirm and the keyboard's submit key. The busy check is needed here too
  // because the submit key does not go through a button. If a required value is missing,
  // `checkParams` shows a toast and the handler is not called. Nothing is closed here; that is up
  // to the handler.
  const run = async (handle: InputSheetRequest["handleTest"]) => {
    const values = enteredValues(request.inputs, form.getState());
    if (isBusy || !checkParams(values, request.inputs)) return;
    setBusy(true);
    try {
      await handle?.(values);
    } finally {
      // Also reached when the handler fails, so that the user can try again.
      setBusy(false);
    }
  };
  // Unlike a dismissal, Cancel also empties the target in the store before closing.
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
            form={form}
            input={input}
            hasExamples={!!request.isShowTest}
            onFocus={() => {
              // Set by whichever field gets the focus first and not reset, so `onOpen` leaves that
              // choice alone.
              isFocused.current = true;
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

/**
 * A missing default becomes an empty string, so each field has a text from the start.
 */
const typedAtFirst = (inputs: readonly InputEntry[]): InputValues =>
  Object.fromEntries(inputs.map(({ key, defaultValue = "" }) => [key, defaultValue]));

/** Only changed values are trimmed. An empty field without a default value has no value. */
function enteredValues(inputs: readonly InputEntry[], typed: InputValues): InputValues {
  const values: InputValues = {};
  // With the default "a ", an untouched field gives "a " and a typed " b " gives "b". Clearing it
  // gives "", which differs from the default and is therefore kept as a deliberate change. Without
  // a default, an untouched field leaves its key out.
  for (const { key, defaultValue } of inputs) {
    const text = typed[key] ?? "";
    // Passwords may end with a space.
    if (text !== (defaultValue ?? "")) values[key] = key === "password" ? text : text.trim();
    else if (defaultValue !== undefined) values[key] = defaultValue;
  }
  return values;
}

function openHelp(path: string): void {
  void Linking.openURL(`${websitePage(path)}?referer=app`);
}

interface FormFieldProps {
  ref?: Ref<TextInput>;
  form: StoreApi<InputValues>;
  input: InputEntry;
  hasExamples: boolean;
  onFocus: () => void;
  /**
   * Passed on only for fields with one line; in a longer field the Enter key has to start a new
   * line.
   */
  onSubmit: () => void;
}

function FormField({ ref, form, input, hasExamples, onFocus, onSubmit }: FormFieldProps) {
  const t = useT();
  // Without a number the field has one line. From 2 on it is multiline.
  const lines = input.numberOfLines ?? 1;
  const isMultiline = lines > 1;
  return (
    <View style={styles.entry}>
      <FormTextField
        ref={ref}
        form={form}
        name={input.key}
        placeholder={input.placeholder}
        onFocus={onFocus}
        onSubmitEditing={isMultiline ? undefined : onSubmit}
        secureTextEntry={input.isPassword}
        multiline={isMultiline}
        numberOfLines={lines}
        style={isMultiline && styles.multiline}
      />
      {hasExamples && input.example && <Text style={styles.hint}>{`${t("Example")}: ${input.example}`}</Text>}
      {input.note && <Text style={styles.hint}>{`${t("Tips")}: ${input.note}`}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({
  form: { paddingHorizontal: 20, paddingBottom: 8, gap: 12 },
  entry: { gap: 4 },
  multiline: { textAlignVertical: "top" },
  hint: { fontSize: 12, opacity: 0.7 },
});
