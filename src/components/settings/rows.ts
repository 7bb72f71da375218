// What the rows of a settings page are made of. Every text is a key of the text catalogues; every `mode` is the reader
// setting that the row reads and writes.

import type { SettingKey, StoredValue, SwitchKey } from "@/kit/settings/readerSettings";

export interface Choice<Value extends string = string> {
  label: string;
  value: Value;
  /** The label is a name that the user gave, and no text key. */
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
  /** What it shows, where that is not what is stored. */
  value?: boolean;
}

/** A switch that first asks for the credentials of an outside service. */
export interface CredentialSwitchRow extends SwitchRow {
  requiresAuth: true;
  /** The service's record in the object config `thirdpartyToken`. */
  authConfigKey: string;
  authFields: readonly { key: string; label: string; placeholder: string }[];
}

/** Leads on: to another screen, or to what `onPress` opens. */
export interface LinkRow {
  title: string;
  subtitle?: string;
  /** The present choice, as it is shown. */
  value?: string;
  /** The value says that there is none. */
  isDimmed?: boolean;
  href?: string;
  onPress?: () => void;
}

export const switchRow = (mode: SwitchKey, optionTitle: string, subtitle?: string): SwitchRow => ({
  mode,
  optionTitle,
  subtitle,
});

/** What is chosen while nothing is stored, the setting itself knows. */
export const menuRow = <Key extends SettingKey>(
  mode: Key,
  title: string,
  valueList: readonly Choice<StoredValue<Key>>[],
  subtitle?: string,
): MenuRow => ({ title, subtitle, mode, valueList });

/** Choices whose label is also their value. */
export const plainChoices = <Label extends string>(...labels: Label[]): Choice<Label>[] =>
  labels.map((label) => ({ label, value: label }));
