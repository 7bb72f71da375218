// A background image that fills the view around it.

import { Image, StyleSheet } from "react-native";
import { create } from "zustand";
import { files } from "@/device/storage/files";
import { drawnBackground, isOwnPicture, pictureOf } from "./backgrounds";

/**
 * The addresses of those that were drawn anew, by name; "" while one is drawn, and if nobody can. Kept, as each turned
 * page shows the picture once more.
 */
const useDrawn = create<Readonly<Record<string, string>>>(() => ({}));

export function BackgroundPicture({ name }: { name: string }) {
  const uri = useDrawn((drawn) => drawn[name]);
  if (uri === "") return null;
  return (
    <Image
      source={uri ? { uri } : pictureOf(name)}
      resizeMode="cover"
      style={styles.picture}
      alt=""
      onError={isOwnPicture(name) ? () => draw(name) : undefined}
    />
  );
}

/** The device host refuses what would hold up the window: imports and backups bring any picture. */
async function draw(name: string): Promise<void> {
  if (useDrawn.getState()[name] !== undefined) return;
  useDrawn.setState({ [name]: "" });
  try {
    const address = files.pageAddress(await drawnBackground(name));
    useDrawn.setState({ [name]: address });
  } catch (error) {
    console.warn("A background cannot be shown", error);
  }
}

// Without these sizes, a built-in image would have its own.
const styles = StyleSheet.create({ picture: { position: "absolute", width: "100%", height: "100%" } });
