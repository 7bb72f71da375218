import { hideNavigationBar } from "@/device/screen/navigationBar";
import { isOn } from "@/kit/settings/setting";

/**
 * Hides Android's navigation bar, unless the user wants to see it. The reader screens call this whenever they get the
 * focus.
 */
export async function handleNavBar(): Promise<void> {
  if (!isOn("isShowNavBar")) await hideNavigationBar();
}
