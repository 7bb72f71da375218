// The menus for adding and removing Kindle devices, to which books can be sent by e-mail.

import { useEffect, useState } from "react";
import { OptionMenu } from "@/components/options/OptionMenu";
import { openConfirmSheet } from "@/components/sheets/sheetRequests";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";

/**
 * Both menus are built from the same list of names in the store, so fetching it again after a
 * removal updates them together.
 */
export function KindleDevices() {
  const names = useManagerStore((state) => state.kindleDeviceList);
  const fetchKindleDeviceList = useManagerStore((state) => state.fetchKindleDeviceList);
  // The void discards the call's result, because React would take a returned value for a cleanup
  // function.
  useEffect(() => void fetchKindleDeviceList(), [fetchKindleDeviceList]);
  // Used as React key: resets the menu, which would otherwise keep showing the device that was chosen for removal.
  const [asked, setAsked] = useState(0);

  // The first row of the menu has an empty value and stands for no device, so choosing it ends
  // here without a question.
  const remove = async (_mode: string, name: string) => {
    if (!name) return;
    const isConfirmed = await openConfirmSheet(i18n.t("Confirm deletion"), "confirmRemoveKindle");
    // Counts up before the answer is checked, so that the menu is also reset when the user
    // declines.
    setAsked((count) => count + 1);
    if (!isConfirmed) return;
    // A device is kept in two places, a list of names and an object with an entry for each name.
    // Both have to be cleared under the same name.
    ConfigService.deleteListConfig(name, "kindleDeviceList");
    ConfigService.deleteObjectConfig(name, "kindleDevices");
    fetchKindleDeviceList();
    toast.success(i18n.t("Removal successful"));
  };
  // The first text is both the default and the label of the row with the empty value. One device
  // named Desk gives the values "" and "Desk".
  const menu = (title: TextKey, first: TextKey) => ({
    title,
    defaultValue: first,
    valueList: [
      { label: first, value: "" },
      ...names.map((name) => ({ label: name, value: name, isOwnName: true as const })),
    ],
  });

  return (
    <>
      <OptionMenu
        {...menu("Add Kindle device", "Please add")}
        subtitle="Add your Kindle delivery email to receive pushed books. Please refer to the documentation for instructions on how to set it up."
        mode="addKindleDevice"
        isAddKindle
        handleSelect={() => {}}
      />
      <OptionMenu
        key={asked}
        {...menu("Remove Kindle device", "Please select")}
        mode="removeKindleDevice"
        handleSelect={remove}
      />
    </>
  );
}
