import { hideNavigationBar } from "@/device/screen/navigationBar";
import { isOn } from "@/kit/settings/setting";

/** For the reader's screens when they come to the front: the whole display belongs to the page, unless the user objects. */
export async function handleNavBar(): Promise<void> {
  if (!isOn("isShowNavBar")) await hideNavigationBar();
}
