// A service's switch goes on only through its form.

import { closeSheetNamed, inputSheetName, openInputSheet } from "@/components/sheets/sheetRequests";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { koreader, serviceRecords } from "@/services/integrations/outsideServices";
import { toast } from "@/services/toast";
import type { InputValues } from "@/stores/managerStore";
import type { CredentialSwitchRow } from "../rows";

const masked = ["password", "token", "accessToken", "apiKey"];
/** AnkiConnect works without one. */
const isOptional = (key: string): boolean => key === "apiKey";

export async function askCredentials(row: CredentialSwitchRow, onAccepted: () => void): Promise<void> {
  const stored = await serviceRecords.read(row.authConfigKey).catch(() => undefined);
  openInputSheet({
    title: i18n.t(row.optionTitle),
    height: 500,
    requiresAuth: true,
    inputs: row.authFields.map(({ key, placeholder }) => ({
      type: "input",
      key,
      placeholder,
      defaultValue: stored?.[key] ?? "",
      isPassword: masked.includes(key),
      required: !isOptional(key),
    })),
    async handleConfirm(values) {
      if (!(await accept(row, values))) return;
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
  if (authFields.some(({ key }) => !isOptional(key) && !values[key]?.trim())) {
    toast.error(i18n.t("Please fill in all fields"));
    return false;
  }
  const isChecked = authConfigKey === "koReaderSyncConfig";
  const id = isChecked ? "ko-reader-sync" : undefined;
  try {
    if (isChecked) toast.loading(i18n.t("Validating server info..."), { id });
    await serviceRecords.write(
      authConfigKey,
      isChecked ? await koreader.verifyAndBuildKOReaderSyncConfig(values) : values,
    );
    toast.success(i18n.t(isChecked ? "Validation successful" : "Change successful"), { id });
    return true;
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    toast.error(`${i18n.t(isChecked ? "Validation failed" : "Operation failed")}: ${reason}`, { id });
    return false;
  }
}
