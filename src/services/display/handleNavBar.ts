import { hideNavigationBar } from "@/device/navigationBar";
import { ConfigService } from "@/kit/settings/configService";

/** For the reader's screens when they come to the front: the whole display belongs to the page, unless the user objects. */
export async function handleNavBar(): Promise<void> {
  if (ConfigService.getReaderConfig("isShowNavBar") !== "yes") await hideNavigationBar();
}
