// The types of the rows on settings pages. In every row, `mode` is the key of the setting that
// the row edits.

import type { SettingKey, StoredValue, SwitchKey } from "@/kit/settings/readerSettings";
import type { Labelled, TextKey } from "@/locales/textKey";

export type Choice<Value extends string = string> = Labelled & { value: Value };

export interface MenuRow {
  title: TextKey;
  subtitle?: TextKey;
  mode: SettingKey;
  valueList: readonly Choice[];
}

export interface SwitchRow {
  optionTitle: TextKey;
  subtitle?: TextKey;
  mode: SwitchKey;
  /** The displayed state, if it differs from the stored one. */
  value?: boolean;
}

/** A switch for an external service that first asks for the service's credentials. */
export interface CredentialSwitchRow extends SwitchRow {
  requiresAuth: true;
  /** The key of the service's record in the setting `thirdpartyToken`. */
  authConfigKey: string;
  authFields: readonly { key: string; label: TextKey; placeholder: TextKey }[];
}

/** A row that opens another screen or calls `onPress`. */
export interface LinkRow {
  title: TextKey;
  subtitle?: TextKey;
  /** The current value, translated. */
  value?: string;
  /** Shows `value` dimmed, because it only says that nothing is set. */
  isDimmed?: boolean;
  href?: string;
  onPress?: () => void;
}

export type SettingsRow = MenuRow | SwitchRow | LinkRow;

export const switchRow = (mode: SwitchKey, optionTitle: TextKey, subtitle?: TextKey): SwitchRow => ({
  mode,
  optionTitle,
  subtitle,
});

/** A row with a menu. It needs no default value, because `readerSettings` has one for each setting. */
export const menuRow = <Key extends SettingKey>(
  mode: Key,
  title: TextKey,
  valueList: readonly Choice<StoredValue<Key>>[],
  subtitle?: TextKey,
): MenuRow => ({ title, subtitle, mode, valueList });

/** Options that are called the same in all languages, and stored by that name. */
export const ownNames = <Name extends string>(...names: Name[]): Choice<Name>[] =>
  names.map((name) => ({ label: name, value: name, isOwnName: true }));

/** Options whose label is also their stored value. */
export const plainChoices = <Label extends TextKey>(...labels: Label[]): Choice<Label>[] =>
  labels.map((label) => ({ label, value: label }));
