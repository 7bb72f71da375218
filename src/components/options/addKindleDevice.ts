// The form for adding a Kindle device to which books can be sent by e-mail.

import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { type InputValues, useManagerStore } from "@/stores/managerStore";
import { closeSheet, openInputSheet } from "../sheets/sheetRequests";

/**
 * Only opens the form. The keys "label" and "value" of the inputs are the names under which
 * `saveKindleDevice` receives the texts.
 */
export function addKindleDevice(): void {
  openInputSheet({
    title: i18n.t("Add Kindle device"),
    height: 350,
    inputs: [
      { type: "input", key: "label", placeholder: i18n.t("Please enter device name"), defaultValue: "" },
      {
        type: "input",
        key: "value",
        placeholder: i18n.t("Please enter Kindle push email"),
        defaultValue: "",
        numberOfLines: 3,
      },
    ],
    handleConfirm: saveKindleDevice,
  });
}

/**
 * Both checks come before the sheet is closed, so a rejected entry leaves the form open for
 * correction.
 */
export function saveKindleDevice({ label = "", value = "" }: InputValues): void {
  // The address must end right after the domain, and "@" must stand directly before "kindle" or
  // "free.kindle". Trimming serves this check only.
  if (!/@(free\.)?kindle\.(com|cn)$/i.test(value.trim())) {
    toast.error(i18n.t("Please enter a valid Kindle push email ending with @kindle.com or @kindle.cn"));
    return;
  }
  if (!label) {
    toast.error(i18n.t("Please enter device name"));
    return;
  }
  closeSheet();
  useManagerStore.getState().setSheetValueTarget("");
  ConfigService.setObjectConfig(label, { label, value }, "kindleDevices");
  ConfigService.setListConfig(label, "kindleDeviceList");
  // Comes after both config writes, so that the store takes up the new device.
  useManagerStore.getState().fetchKindleDeviceList();
  toast.success(i18n.t("Device added successfully"));
}
