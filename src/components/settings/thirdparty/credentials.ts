// Asks for the credentials of an external service before its switch is turned on.

import { closeSheetNamed, inputSheetName, openInputSheet } from "@/components/sheets/sheetRequests";
import { ConfigService } from "@/kit/settings/configService";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { secretFields } from "@/kit/settings/secretFields";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { explainFailure } from "@/services/explainFailure";
import { checkService, nameOfService, serviceRecords } from "@/services/integrations/outsideServices";
import { toast } from "@/services/toast";
import { type InputValues, useManagerStore } from "@/stores/managerStore";
import type { CredentialSwitchRow } from "../rows";
import { ThirdpartySyncSwitchConfig } from "./thirdpartyTable";

/**
 * Fields with these names are hidden while typing. They also tell servicesWithoutKey which
 * services need a key at all.
 */
const masked = ["password", "token", "accessToken", "apiKey"];
/** AnkiConnect can be used without an API key. */
const isOptional = (key: string): boolean => key === "apiKey";

/** The switches whose services another device or a backup has brought without their keys. */
export async function servicesWithoutKey(): Promise<ReadonlySet<SwitchKey>> {
  // Each row yields either an empty list or a list with its mode, and flattening them leaves just
  // the modes to report.
  const found = await Promise.all(
    ThirdpartySyncSwitchConfig.map(async ({ mode, authConfigKey, authFields }) => {
      // The Anki row has apiKey as its single masked field, which is optional, so that service is
      // never reported.
      const needsKey = authFields.some(({ key }) => masked.includes(key) && !isOptional(key));
      // A record is enough even if the switch is off, since a backup can bring the record without
      // the switch.
      const isKnown =
        isOn(mode) || Object.hasOwn(ConfigService.getAllObjectConfig("thirdpartyToken"), authConfigKey);
      if (!isKnown || !needsKey) return [];
      const stored = await serviceRecords.read(authConfigKey);
      // One filled secret field is enough for the service to count as having its key.
      return secretFields.thirdpartyToken.some((field) => stored[field]) ? [] : [mode];
    }),
  );
  return new Set(found.flat());
}

/**
 * Resolves once the sheet has been requested, not when the user has answered, so callers learn of
 * success through onAccepted alone.
 */
export async function askCredentials(row: CredentialSwitchRow, onAccepted: () => void): Promise<void> {
  // If the stored credentials cannot be read, the form still opens, with empty fields.
  const stored = await serviceRecords.read(row.authConfigKey).catch(() => undefined);
  openInputSheet({
    title: i18n.t(row.optionTitle),
    height: 500,
    requiresAuth: true,
    inputs: row.authFields.map(({ key, placeholder }) => ({
      type: "input",
      key,
      placeholder: i18n.t(placeholder),
      defaultValue: stored?.[key] ?? "",
      isPassword: masked.includes(key),
      required: !isOptional(key),
    })),
    async handleConfirm(values) {
      // After a refusal the sheet is left open, so the user can correct the entries.
      if (!(await accept(row, values))) return;
      // Must come before onAccepted, because the caller then mounts the switches again and they
      // read this setting.
      ConfigService.setReaderConfig(row.mode, "yes");
      closeSheetNamed(inputSheetName);
      onAccepted();
    },
  });
}

async function accept(
  { authConfigKey, authFields }: CredentialSwitchRow,
  values: InputValues,
): Promise<boolean> {
  // A value of nothing but spaces counts as empty. This check comes first, so an incomplete form
  // never reaches the service.
  if (authFields.some(({ key }) => !isOptional(key) && !values[key]?.trim())) {
    toast.error(i18n.t("Please fill in all fields"));
    return false;
  }
  // The loading message and its outcome share this id, which ties them to one toast.
  const id = authConfigKey;
  toast.loading(i18n.t("Validating server info..."), { id });
  try {
    // The check runs first and throws on failure, so refused credentials are not written. What is
    // stored is the result of the check, not the raw input.
    await serviceRecords.write(authConfigKey, await checkService(authConfigKey, values));
    const valid = i18n.t("Validation successful");
    // Positions are exchanged with each sync, which needs an account.
    const isWaiting = authConfigKey === "koReaderSyncConfig" && !useManagerStore.getState().isAuthed;
    // Still counts as accepted: the switch is turned on, and the message says that signing in is
    // needed as well.
    if (isWaiting)
      toast.plain(`${valid}\n${i18n.t("Please sign in to use this feature")}`, { id, duration: 6_000 });
    else toast.success(valid, { id });
    return true;
  } catch (error) {
    console.error("A service did not take what was entered", error);
    toast.error(explainFailure(nameOfService(authConfigKey), error), { id, duration: 6_000 });
    return false;
  }
}
