// Small copies of pictures, for lists that show many of them.

import { File } from "expo-file-system";
import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import { files } from "../storage/files";

/** Writes a copy of this height. Answers false, without decoding the picture, if `mayDecode` refuses its bytes. */
export async function makeThumbnail(
  path: string,
  to: string,
  height: number,
  mayDecode: (bytes: Uint8Array) => boolean,
): Promise<boolean> {
  if (!mayDecode(await files.readBytes(path))) return false;
  const picture = await ImageManipulator.manipulate(files.pageAddress(path)).resize({ height }).renderAsync();
  const { uri } = await picture.saveAsync({ compress: 0.8, format: SaveFormat.JPEG });
  await files.copy(uri, to);
  new File(uri).delete();
  return true;
}
