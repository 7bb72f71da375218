// The colour behind the text of books.

import { pictureColors, pictureName } from "../config/pictureColors";
import { dig, textAt } from "../util/dig";
import { ConfigService, type ConfigStore } from "./configService";
import { setting } from "./setting";

/** The main colour of the background image if there is one, else the chosen colour. "" follows the app's theme. */
export function pageColor(settings: ConfigStore = ConfigService): string {
  return (
    colorOfPicture(setting("backgroundImage", settings), settings) || setting("backgroundColor", settings)
  );
}

function colorOfPicture(name: string, settings: ConfigStore): string | undefined {
  if (!name) return undefined;
  const builtIn = pictureColors.find((_, index) => pictureName(index) === name);
  if (builtIn) return builtIn[1];
  const own = Object.values(settings.getAllObjectConfig("customBackgrounds"));
  return textAt(
    own.find((picture) => dig(picture, "name") === name),
    "backgroundColor",
  );
}
