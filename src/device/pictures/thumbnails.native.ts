// Small copies of pictures, for lists that show many of them.

import { File } from "expo-file-system";
import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import { files } from "../storage/files";

/** Writes a copy of this height. `address` is one that a picture can be loaded from. */
export async function makeThumbnail(address: string, to: string, height: number): Promise<void> {
  const picture = await ImageManipulator.manipulate(address).resize({ height }).renderAsync();
  const { uri } = await picture.saveAsync({ compress: 0.8, format: SaveFormat.JPEG });
  await files.copy(uri, to);
  new File(uri).delete();
}
