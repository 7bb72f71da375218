// Shows the picture that was tapped, with buttons to share and save it. A tap on it opens the gallery of all pictures.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { Image, StyleSheet } from "react-native";
import { useStore } from "zustand";
import { Button } from "@/components/base/Button";
import { Touchable } from "@/components/base/Touchable";
import { saveToPhotos, shareFile } from "@/device/exchange/sharing";
import { getMimeType } from "@/kit/util/mimeTypes";
import { i18n, useT } from "@/locales/i18n";
import { AppConfig } from "@/services/appConfig";
import { toast } from "@/services/toast";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { ReadingSession } from "../session/readingSession";
import { GalleryView } from "./GalleryView";
import { Gallery } from "./gallery";
import { ReaderSheetFrame } from "./ReaderSheetFrame";

/**
 * `imageSource` is what is drawn and what the gallery looks for, whereas `imageFile` is what is
 * shared or saved. The two buttons stay disabled as long as there is no file.
 */
export function ImageViewerSheet({ session }: { session: ReadingSession }) {
  const t = useT();
  const color = useTheme().colors.text;
  const source = useStore(session.screen, (state) => state.imageSource);
  const file = useStore(session.screen, (state) => state.imageFile);
  const [gallery, setGallery] = useState<{ pictures: Gallery; asking: AbortController } | null>(null);
  // Runs when the gallery is closed or replaced and when the sheet is unmounted, so that late
  // answers no longer reach its loading loop.
  useEffect(() => () => gallery?.asking.abort(), [gallery]);
  // Frees the memory: pictures as data URLs are large.
  useEffect(() => () => session.screen.setState({ chapterImageList: [] }), [session]);

  const openGallery = () => {
    const asking = new AbortController();
    // The chapter is read at the moment of the tap, without subscribing. The gallery itself turns
    // the book later on, and that must not change where it began.
    const pictures = new Gallery(
      {
        chapterCount: session.documentCount,
        imagesOf: (chapter) => askForImages(session, chapter, asking.signal),
        goTo: (chapter) => WebViewUtil.goToChapterDocIndex(session.webView, chapter),
      },
      useReaderStore.getState().currentChapterDocIndex,
    );
    setGallery({ pictures, asking });
    // Not awaited: the view appears at once without pictures and fills when the store changes.
    void pictures.open(source);
  };

  return (
    <>
      <ReaderSheetFrame
        name="imageViewerSheet"
        title={t("Pictures")}
        isTitleHidden
        height={480}
        buttons={
          <>
            <Button
              label={t("Share")}
              color={color}
              disabled={!file}
              onPress={() => share(file).catch(fail)}
            />
            {AppConfig.distributionChannel !== "play-store" && (
              <Button
                label={t("Save to Gallery")}
                color={color}
                disabled={!file}
                onPress={() => save(file).catch(fail)}
              />
            )}
          </>
        }
      >
        <Touchable aria-label={t("Pictures")} onPress={openGallery} style={styles.preview}>
          <Image source={{ uri: source }} resizeMode="contain" alt="" style={styles.picture} />
        </Touchable>
      </ReaderSheetFrame>
      {gallery && <GalleryView gallery={gallery.pictures} onClose={() => setGallery(null)} />}
    </>
  );
}

/** Never resolves once the gallery has been closed, which stops its loading. */
function askForImages({ screen, webView }: ReadingSession, chapter: number, signal: AbortSignal) {
  // Turns the engine's message into a promise: the command goes out through the web view, and the
  // answer arrives as a new `chapterImageList` in the screen state. The answer does not tell its
  // chapter here, so requests must not overlap; a gallery awaits each one before it asks for the
  // next.
  return new Promise<readonly string[]>((resolve) => {
    if (signal.aborted) return;
    const stop = screen.subscribe(({ chapterImageList }, before) => {
      // Compared by identity, so a new empty array counts as an answer for a chapter without
      // pictures, while changes to other parts of the screen state are passed over.
      if (chapterImageList === before.chapterImageList) return;
      // One answer ends the subscription, also when the gallery has been closed in the meantime.
      stop();
      if (!signal.aborted) resolve(chapterImageList);
    });
    // Sent after subscribing, so that the answer cannot be missed.
    WebViewUtil.getImageList(webView, chapter);
  });
}

function share(file: string): Promise<void> {
  // "picture.jpg" gives "jpg". Without a dot, `lastIndexOf` returns -1 and the whole name is
  // passed on.
  const mimeType = getMimeType(file.slice(file.lastIndexOf(".") + 1));
  return shareFile(file, { title: i18n.t("Share this picture"), mimeType });
}

/**
 * A false result shows no message at all; only a rejection reaches `fail`.
 */
async function save(file: string): Promise<void> {
  if (await saveToPhotos(file)) toast.success(i18n.t("Image successfully saved"));
}

function fail(error: unknown): void {
  console.error("The picture could not be handed on", error);
  toast.error(i18n.t("Operation failed"));
}

const styles = StyleSheet.create({
  preview: { flex: 1, marginHorizontal: 20, marginTop: 6 },
  picture: { flex: 1 },
});
