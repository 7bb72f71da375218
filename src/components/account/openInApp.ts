import { websitePage } from "@/services/account/serverRegion";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";

/** Shows a page of the product's website, such as "/term?referer=app", inside the app. */
export function openInApp(path: string): void {
  useManagerStore.getState().setBrowserUrl(websitePage(path));
  navigation.push("/browser");
}
