// The app-wide sheets. Each one shows itself while the store's `currentSheet` has its name.

import { GeneralInputSheet } from "@/components/GeneralInputSheet";
import { GeneralListSheet } from "@/components/GeneralListSheet";
import { UpdateAppSheet } from "@/components/UpdateAppSheet";

export function SheetHost() {
  return (
    <>
      <GeneralInputSheet />
      <UpdateAppSheet />
      <GeneralListSheet />
    </>
  );
}
