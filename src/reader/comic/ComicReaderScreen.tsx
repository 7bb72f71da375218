// The reader of CBZ comics: one picture at a time, and the controls that a tap brings up.

import { engineErrorTexts } from "@engine/protocol";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { Text } from "@/components/base/Text";
import { saveToPhotos, shareFile } from "@/device/exchange/sharing";
import type { Book } from "@/kit/records/records";
import { getMimeType } from "@/kit/util/mimeTypes";
import { i18n, useT } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { toast } from "@/services/toast";
import { useReaderStore } from "@/stores/readerStore";
import { ImagePager } from "../ImagePager";
import { PagedScreen } from "../paged/PagedScreen";
import { ThemeMenu } from "../panels/theme/ThemeMenu";
import { withOpacity } from "../readerColors";
import { toggleControls } from "../session/controls";
import { leaveReader } from "../session/leaveReader";
import { useCurrentBook } from "../session/useCurrentBook";
import { ComicPicture } from "./ComicPicture";
import type { ComicPage } from "./comicFile";
import { ComicReading } from "./comicReading";

export function ComicReaderScreen() {
  const book = useCurrentBook();
  // The key makes React build everything anew for another book, so a `ComicReading` never serves
  // two books.
  return book && <OpenComic key={book.key} book={book} />;
}

function OpenComic({ book }: { book: Book }) {
  // The initialiser function runs once per mount. Building the object directly in the body would
  // give each render its own reading, and the effect below would open and close them in turn.
  const [reading] = useState(() => new ComicReading(book));
  useEffect(() => {
    // Opening may fail after the reader has been left. Without this flag the error would still
    // show a toast and call `leaveReader` on whatever screen is there by then.
    let isLeft = false;
    reading.open().catch((error) => isLeft || giveUp(error));
    return () => {
      isLeft = true;
      void reading.close();
    };
  }, [reading]);
  // The shared screen knows nothing of comics: its page turns, jumps and zoom are passed on to the
  // reading here. The jump to an end multiplies the side by the page count. With 40 pages a side
  // of 1 asks for 40 pages, more than the 39 that can lie between any page and the last.
  return (
    <PagedScreen
      book={book}
      route="/comic-reader"
      Settings={ComicReaderStyleOption}
      turn={(step) => reading.step(step)}
      goToEnd={(side) => reading.flipPage(side * reading.file.pages.length)}
      enlarge={(step) => reading.pager.current?.enlarge(step)}
    >
      <Pages reading={reading} />
    </PagedScreen>
  );
}

/**
 * Tells the user the reason only if the comic has no pictures, which is recognised by the error's
 * message. So that text must stay the same where it is thrown and here. Any other cause goes to
 * the console, and in both cases the reader is left.
 */
function giveUp(error: unknown): void {
  console.error("The comic could not be opened", error);
  const isEmpty = error instanceof Error && error.message === engineErrorTexts.noPictures;
  toast.error(i18n.t("Failed to load comic") + (isEmpty ? `: ${i18n.t(engineErrorTexts.noPictures)}` : ""));
  leaveReader();
}

function ComicReaderStyleOption() {
  return <ThemeMenu mode="backgroundColor" />;
}

function Pages({ reading }: { reading: ComicReading }) {
  const t = useT();
  const { colors } = useTheme();
  const { isLoaded, index } = useStore(reading.screen);
  const areBarsHidden = useReaderStore((state) => state.isHideFloatingButton);
  const { file } = reading;
  const page = file.pages[index];
  // The page is checked as well as the flag, because an index outside the list gives undefined,
  // and the save button below needs a page.
  if (!isLoaded || !page) {
    return (
      <View style={styles.middle}>
        <CircleAnimation title={t("Loading")} />
      </View>
    );
  }
  // The pager reports movement to the reading, while the badge and the save button follow the
  // store's index. Only one of the two is shown: the page number while the bars are hidden, the
  // button while they are visible. The number counts from 1, so index 0 of 12 reads "1 / 12".
  return (
    <>
      <ImagePager
        ref={reading.pager}
        count={file.pages.length}
        initialIndex={index}
        initialPart={reading.startPart}
        renderPage={(at, onAspect) => <ComicPicture file={file} index={at} onAspect={onAspect} />}
        onIndexChange={(at) => reading.handleImageIndexChange(at)}
        onPartChange={(part) => reading.handlePartChange(part)}
        onTap={toggleControls}
      />
      {areBarsHidden ? (
        <Text style={[styles.badge, { backgroundColor: withOpacity(String(colors.card), 0.75) }]}>
          {`${index + 1} / ${file.pages.length}`}
        </Text>
      ) : (
        <Button
          kind="icon"
          icon="download"
          label={t("Save to Gallery")}
          onPress={() => handOver(page).catch((error) => console.error("The page could not be saved", error))}
          style={[styles.save, { backgroundColor: colors.background }]}
        />
      )}
    </>
  );
}

/** Builds for that store may not write to the photo library. */
async function handOver({ path, entry }: ComicPage): Promise<void> {
  // The share sheet leaves it to the user where the picture goes, so the app itself writes nothing
  // to the library.
  if (AppConfig.distributionChannel === "play-store") {
    // The type comes from the name inside the archive: "B/10.JPG" gives "jpg". A name without a
    // dot is passed whole, since `lastIndexOf` then returns -1 and the slice starts at 0.
    const mimeType = getMimeType(entry.slice(entry.lastIndexOf(".") + 1).toLowerCase());
    await shareFile(path, { title: i18n.t("Share"), mimeType });
  } else if (await saveToPhotos(path)) toast.success(i18n.t("Image successfully saved"));
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: "center", justifyContent: "center" },
  badge: {
    position: "absolute",
    top: 10,
    start: 10,
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: 10,
    fontSize: 12,
    writingDirection: "ltr",
    pointerEvents: "none",
  },
  save: { position: "absolute", top: 70, end: 20, borderRadius: 22 },
});
