// The app-wide sheets. Each one shows itself while the store's `currentSheet` has its name.

import { GeneralInputSheet } from "@/components/GeneralInputSheet";
import { GeneralListSheet } from "@/components/GeneralListSheet";
import { AddLocalSheet } from "@/components/library/AddLocalSheet";
import { FileDrop } from "@/components/library/FileDrop";
import { FolderSheet } from "@/components/library/FolderSheet";
import { UpdateAppSheet } from "@/components/UpdateAppSheet";

export function SheetHost() {
  return (
    <>
      <GeneralInputSheet />
      <UpdateAppSheet />
      <GeneralListSheet />
      <FolderSheet />
      <AddLocalSheet />
      <FileDrop />
    </>
  );
}
