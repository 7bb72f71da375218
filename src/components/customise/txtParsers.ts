// The user's chapter parsers for TXT books. Books refer to a parser by its name.

import { ConfigService } from "@/kit/settings/configService";
import type { TextKey } from "@/locales/textKey";
import { useManagerStore } from "@/stores/managerStore";

export interface ParserForm {
  name: string;
  regex: string;
  /** The previous name of the parser being edited; missing for a new one. */
  oldName?: string;
}

export const regexOfParser = (name: string) =>
  ConfigService.getObjectConfig<{ regex?: string }>(name, "txtParsers", {}).regex ?? "";

/** Saves the parser, or returns what is wrong with the form. */
export function saveParser(form: ParserForm): TextKey | undefined {
  const name = form.name.trim();
  const regex = form.regex.trim();
  const isNewName = name !== form.oldName;
  if (!name) return "Please enter parser name";
  if (!regex) return "Please enter parser regex";
  if (isNewName && ConfigService.getAllListConfig("txtParserList").includes(name))
    return "Parser name already exists";
  if (isNewName && form.oldName) deleteParser(form.oldName);
  ConfigService.editObjectConfig(name, { label: name, value: name, regex }, "txtParsers");
  if (isNewName) ConfigService.setListConfig(name, "txtParserList");
  useManagerStore.getState().fetchTxtParserList();
  return undefined;
}

export function deleteParser(name: string): void {
  ConfigService.deleteListConfig(name, "txtParserList");
  ConfigService.deleteObjectConfig(name, "txtParsers");
  useManagerStore.getState().fetchTxtParserList();
}
