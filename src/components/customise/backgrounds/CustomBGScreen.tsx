// Lets the user choose the pages' background image: first the user's own images, then the built-in ones.

import Feather from "@expo/vector-icons/Feather";
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import { secondaryPress } from "@/device/screen/secondaryPress";
import { useT } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { type CustomBackground, useReaderStore } from "@/stores/readerStore";
import { Button } from "../../base/Button";
import { Text } from "../../base/Text";
import { Touchable } from "../../base/Touchable";
import { BackgroundImageConfig } from "../../options/optionTables";
import { SettingsPage } from "../../settings/SettingsPage";
import { askForSource } from "../askForSource";
import type { ChooseLook } from "../pageLook";
import { BackgroundPicture } from "./BackgroundPicture";
import { deleteBackground, fetchBackgrounds, importBackgrounds, isOwnPicture } from "./backgrounds";

/** Not translated: the sample has the same text in every language. */
const sample = "Delicate serifs accentuate the sophisticated typography\n细腻的衬线赋予文字典雅的风格";

/**
 * Joins both groups into one list before rendering, so the numbers run on across them: with two
 * images of the user's own, the first built-in one is number 3. `onChoose` goes to every tile,
 * which needs it for choosing and also for clearing a deleted background.
 */
export function CustomBGScreen({ onChoose }: { onChoose: ChooseLook }) {
  const t = useT();
  const own = useReaderStore((state) => state.customBackgrounds);
  // `fetchBackgrounds` returns nothing, so it can serve as the effect itself.
  useEffect(fetchBackgrounds, []);
  // The stored record may be absent or have undefined values. `flatMap` drops the latter: `{ a: x,
  // b: undefined }` gives `[x]`, so a tile always gets a background.
  const all = [
    ...Object.values(own ?? {}).flatMap((background) => background ?? []),
    ...BackgroundImageConfig,
  ];
  return (
    <SettingsPage
      title="Custom reading background"
      action={<Button label={t("Import")} onPress={() => askForSource("backgrounds", importBackgrounds)} />}
    >
      {all.map((background, at) => (
        <Tile key={background.id} number={at + 1} {...{ background, onChoose }} />
      ))}
    </SettingsPage>
  );
}

interface TileProps {
  background: CustomBackground;
  number: number;
  onChoose: ChooseLook;
}

/**
 * Each tile asks the store whether it is the chosen one. As the selector gives a boolean, a new
 * choice makes the store update only the tile that loses the mark and the one that gains it.
 */
function Tile({ background, number, onChoose }: TileProps) {
  const t = useT();
  const { name, textColor: color, backgroundColor } = background;
  const isChosen = useReaderStore((state) => state.backgroundImage === name);
  // An empty origin also leaves its part out of the label below: "Background image 3" for a
  // built-in image, "Background image 1, From import" for one of the user's own.
  const origin = isOwnPicture(name) ? t("From import") : "";
  const choose = () => {
    // The picture's own text and paper colours are handed over with it, so the page does not keep
    // those of the previous look.
    onChoose({ backgroundImage: name, textColor: color, backgroundColor });
    toast.success(t("Setup successful"), { duration: 1_000 });
  };
  // Long press and secondary press share this. `deleteBackground` first asks for confirmation,
  // then refuses built-in images, and resets the look through `onChoose` if the deleted image is
  // in use.
  const remove = () => deleteBackground(background, onChoose);
  return (
    <Touchable
      aria-label={`${t("Background image")} ${number}${origin && `, ${origin}`}`}
      aria-current={isChosen}
      onPress={choose}
      onLongPress={remove}
      {...secondaryPress(remove)}
      style={[styles.tile, { backgroundColor }]}
    >
      <BackgroundPicture name={name} />
      <Text isBold aria-hidden style={[styles.sample, { color }]}>
        {sample}
      </Text>
      <Text style={[styles.origin, { color }]}>{origin}</Text>
      <View style={[styles.mark, { borderColor: color }, isChosen && { backgroundColor: color }]}>
        {isChosen && <Feather name="check" size={15} color={backgroundColor} />}
      </View>
    </Touchable>
  );
}

/**
 * `overflow` clips the picture, which is positioned absolutely, to the rounded corners. The mark
 * is a circle because its radius of 11 is half its size of 22.
 */
const styles = StyleSheet.create({
  tile: {
    minHeight: 140,
    justifyContent: "center",
    marginBottom: 14,
    overflow: "hidden",
    borderRadius: 12,
    borderWidth: 1,
    borderColor: "rgba(128,128,128,0.25)",
  },
  sample: { margin: 36, fontSize: 15, textAlign: "center" },
  origin: { position: "absolute", top: 12, start: 14, fontSize: 12 },
  mark: {
    position: "absolute",
    top: 10,
    end: 10,
    width: 22,
    height: 22,
    alignItems: "center",
    justifyContent: "center",
    borderRadius: 11,
    borderWidth: 1.5,
  },
});
