// The types of the rows on settings pages. All texts are text keys. In every row, `mode` is the key of the setting that
// the row edits.

import type { SettingKey, StoredValue, SwitchKey } from "@/kit/settings/readerSettings";

export interface Choice<Value extends string = string> {
  label: string;
  value: Value;
  /** The label is a proper name and must not be translated. */
  isOwnName?: boolean;
}

export interface MenuRow {
  title: string;
  subtitle?: string;
  mode: SettingKey;
  valueList: readonly Choice[];
}

export interface SwitchRow {
  optionTitle: string;
  subtitle?: string;
  mode: SwitchKey;
  /** The displayed state, if it differs from the stored one. */
  value?: boolean;
}

/** A switch for an external service that first asks for the service's credentials. */
export interface CredentialSwitchRow extends SwitchRow {
  requiresAuth: true;
  /** The key of the service's record in the setting `thirdpartyToken`. */
  authConfigKey: string;
  authFields: readonly { key: string; label: string; placeholder: string }[];
}

/** A row that opens another screen or calls `onPress`. */
export interface LinkRow {
  title: string;
  subtitle?: string;
  /** The current value, translated. */
  value?: string;
  /** Shows `value` dimmed, because it only says that nothing is set. */
  isDimmed?: boolean;
  href?: string;
  onPress?: () => void;
}

export const switchRow = (mode: SwitchKey, optionTitle: string, subtitle?: string): SwitchRow => ({
  mode,
  optionTitle,
  subtitle,
});

/** A row with a menu. It needs no default value, because `readerSettings` has one for each setting. */
export const menuRow = <Key extends SettingKey>(
  mode: Key,
  title: string,
  valueList: readonly Choice<StoredValue<Key>>[],
  subtitle?: string,
): MenuRow => ({ title, subtitle, mode, valueList });

/** Options whose label is also their stored value. */
export const plainChoices = <Label extends string>(...labels: Label[]): Choice<Label>[] =>
  labels.map((label) => ({ label, value: label }));
