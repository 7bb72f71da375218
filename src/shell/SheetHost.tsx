// The app-wide sheets. Each one opens while the store's `currentSheet` has its name.

import { AllowThirdSheet } from "@/components/account/AllowThirdSheet";
import { DeleteAccountSheet } from "@/components/account/DeleteAccountSheet";
import { SelectDeviceSheet } from "@/components/account/SelectDeviceSheet";
import { CollectionDetailSheet } from "@/components/collections/CollectionDetailSheet";
import { BookDetailSheet } from "@/components/details/BookDetailSheet";
import { AddLocalSheet } from "@/components/import/AddLocalSheet";
import { FileDrop } from "@/components/import/FileDrop";
import { FolderSheet } from "@/components/import/FolderSheet";
import { SelectBookSheet } from "@/components/selection/SelectBookSheet";
import { AlertSheet } from "@/components/sheets/AlertSheet";
import { GeneralInputSheet } from "@/components/sheets/GeneralInputSheet";
import { GeneralListSheet } from "@/components/sheets/GeneralListSheet";
import { SheetBoundary } from "@/components/sheets/SheetBoundary";
import { VeldoSyncSheet } from "@/components/sync/VeldoSyncSheet";
import { AddNoteSheet } from "@/reader/selection/AddNoteSheet";
import { UpdateAppSheet } from "./UpdateAppSheet";

/**
 * `RootNavigator` mounts this once, within the `BottomSheetModalProvider` that modal sheets need
 * and outside the margins of the screens. A sheet that is to open from any screen belongs here,
 * since screens come and go with navigation. None of them gets props, so each has to find its data
 * by itself.
 */
export function SheetHost() {
  // This boundary is separate from the one around each screen: an error in a sheet does not pass
  // through the screen's boundary.
  return (
    <SheetBoundary>
      <GeneralInputSheet />
      <UpdateAppSheet />
      <GeneralListSheet />
      <SelectDeviceSheet />
      <DeleteAccountSheet />
      <AllowThirdSheet />
      <VeldoSyncSheet />
      <FolderSheet />
      <AddLocalSheet />
      <BookDetailSheet />
      <CollectionDetailSheet />
      <SelectBookSheet />
      <AddNoteSheet />
      <FileDrop />
      <AlertSheet />
    </SheetBoundary>
  );
}
