/*
 * Closes whatever sheet is open, then goes back one screen.
 */
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";

export function leaveReader(): void {
  useManagerStore.getState().setCurrentSheet("");
  navigation.back();
}
