// The switches for external services, and the fields of their credential forms.

import type { SwitchKey } from "@/kit/settings/readerSettings";
import type { TextKey } from "@/locales/textKey";
import { type CredentialSwitchRow, switchRow } from "../rows";

/**
 * The order matters, since three plain strings are told apart by position alone. The key names the
 * field in the stored record, and the credential form shows the placeholder inside the input.
 */
type AuthField = readonly [key: string, label: TextKey, placeholder: TextKey];

/**
 * Extends a plain switch row with what the credential form needs. Any number of fields can follow
 * the record's name, and each tuple becomes an object: ["token", "Yuque Token", "Enter…"] turns
 * into a key, a label and a placeholder. The form shows the fields in the order given here.
 */
function credentialSwitch(
  mode: SwitchKey,
  optionTitle: TextKey,
  subtitle: TextKey | undefined,
  authConfigKey: string,
  ...authFields: AuthField[]
): CredentialSwitchRow {
  return {
    ...switchRow(mode, optionTitle, subtitle),
    requiresAuth: true,
    authConfigKey,
    authFields: authFields.map(([key, label, placeholder]) => ({ key, label, placeholder })),
  };
}

/**
 * The order here is the order of the switches on the screen. Each mode may occur once, because a
 * switched row is looked up by its mode and the first match wins. The name ending in SyncConfig is
 * the key of the stored record, so changing it would lose touch with credentials already saved.
 * Field keys carry meaning in credentials.ts: password, token, accessToken and apiKey are masked,
 * and every field except apiKey must be filled in. A secret under a new key has to be added to the
 * masked names there, or it is shown as plain text.
 */
export const ThirdpartySyncSwitchConfig: readonly CredentialSwitchRow[] = [
  credentialSwitch(
    "isEnableKoReaderSync",
    "Auto sync reading progress with KOReader",
    "Sync reading progress between Veldo Reader and KOReader with KOReader sync server.",
    "koReaderSyncConfig",
    ["serverUrl", "Server address", "Enter KOReader sync server address"],
    ["username", "Username", "Enter username"],
    ["password", "Password", "Enter password"],
  ),
  credentialSwitch(
    "isEnableNotionSync",
    "Auto sync notes and highlights to Notion",
    undefined,
    "notionSyncConfig",
    ["token", "Notion Integration Token", "Enter your Notion integration token"],
    ["databaseId", "Notion Database ID", "Enter the ID of the Notion database to sync to"],
  ),
  credentialSwitch(
    "isEnableReadwiseSync",
    "Auto sync notes and highlights to Readwise",
    undefined,
    "readwiseSyncConfig",
    ["accessToken", "Readwise Access Token", "Enter your Readwise access token"],
  ),
  credentialSwitch(
    "isEnableSiYuanSync",
    "Auto sync notes and highlights to SiYuan",
    "Please enable network serving in SiYuan - Settings - About, and make sure SiYuan is running when syncing",
    "siyuanSyncConfig",
    ["serverUrl", "SiYuan Server URL", "Enter your SiYuan server URL"],
    ["token", "SiYuan API Token", "Enter your SiYuan API token"],
  ),
  credentialSwitch(
    "isEnableYuqueSync",
    "Auto sync notes and highlights to Yuque",
    undefined,
    "yuqueSyncConfig",
    ["token", "Yuque Token", "Enter your Yuque personal access token"],
    ["namespace", "Yuque Namespace", "Enter namespace, e.g. username/repo-slug"],
  ),
  credentialSwitch(
    "isEnableEudicSync",
    "Auto sync new words to Eudic",
    "When you look up a word, it will be automatically synced to your Eudic study list",
    "eudicSyncConfig",
    ["accessToken", "Eudic Access Token", "Enter your Eudic NIS access token"],
    ["categoryName", "Eudic Study List Name", "Enter the study list name"],
    ["language", "Eudic Language", "Language code, e.g. en / fr / de / es"],
  ),
  credentialSwitch(
    "isEnableAnkiSync",
    "Auto sync new words to AnkiConnect",
    "When you look up a word, it will be automatically added to an Anki deck via AnkiConnect (must be running locally)",
    "ankiSyncConfig",
    ["host", "Host", "e.g. 127.0.0.1"],
    ["port", "Port", "e.g. 8765"],
    ["apiKey", "Key", "Api key (leave empty if not set)"],
    ["deckName", "Deck Name", "e.g. Vocabulary"],
  ),
  credentialSwitch(
    "isEnableMaiMemoSync",
    "Auto sync new words to MaiMemo",
    "When you look up a word, it will be automatically synced to your MaiMemo notepad",
    "maimemoSyncConfig",
    ["accessToken", "MaiMemo Access Token", "Enter your MaiMemo access token"],
    ["notepadName", "MaiMemo Notepad Name", "Enter the notepad name to sync to"],
  ),
];
