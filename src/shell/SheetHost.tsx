// The app-wide sheets. Each one shows itself while the store's `currentSheet` has its name.

import { SelectDeviceSheet } from "@/components/account/SelectDeviceSheet";
import { DeleteAccountSheet } from "@/components/account/DeleteAccountSheet";
import { AllowThirdSheet } from "@/components/account/AllowThirdSheet";
import { AlertSheet } from "@/components/sheets/AlertSheet";
import { BookDetailSheet } from "@/components/details/BookDetailSheet";
import { AddLocalSheet } from "@/components/import/AddLocalSheet";
import { FileDrop } from "@/components/import/FileDrop";
import { FolderSheet } from "@/components/import/FolderSheet";
import { GeneralInputSheet } from "@/components/sheets/GeneralInputSheet";
import { GeneralListSheet } from "@/components/sheets/GeneralListSheet";
import { UpdateAppSheet } from "./UpdateAppSheet";

export function SheetHost() {
  return (
    <>
      <GeneralInputSheet />
      <UpdateAppSheet />
      <GeneralListSheet />
      <SelectDeviceSheet />
      <DeleteAccountSheet />
      <AllowThirdSheet />
      <FolderSheet />
      <AddLocalSheet />
      <BookDetailSheet />
      <FileDrop />
      <AlertSheet />
    </>
  );
}
