// A still picture of what a web view shows: a snapshot by the system. One takes longer than a tap may wait, so a new one
// is taken whenever the page has changed and come to rest.

import { type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from "react";
import { Image, StyleSheet } from "react-native";
import { captureRef, releaseCapture } from "react-native-view-shot";
import type { StillPictureHandle } from "./stillPicture";
import { type ShownPage, shownPages } from "./webView.native";

const REST = 300;

interface Snapshot {
  page: ShownPage;
  scripts: number;
  file: string;
}

export function StillPicture({ ref, uri }: { ref: Ref<StillPictureHandle>; uri: string }) {
  const [shown, setShown] = useState("");
  const state = useRef({
    snapshot: null as Snapshot | null,
    line: Promise.resolve(),
    loaded: "",
    waiting: [] as ((isTaken: boolean) => void)[],
  }).current;

  /** Takes a snapshot, unless the last one still holds. */
  const refresh = useCallback(() => {
    const take = async () => {
      const page = shownPages.get(uri);
      const { snapshot } = state;
      if (!page || (snapshot?.page === page && snapshot.scripts === page.scripts)) return;
      const { scripts } = page;
      const file = await captureRef(page.box, { format: "png", result: "tmpfile" });
      // The one on the screen goes when the next has taken its place.
      if (snapshot && snapshot.file !== state.loaded) releaseCapture(snapshot.file);
      state.snapshot = { page, scripts, file };
    };
    state.line = state.line.then(take).catch((error) => {
      state.snapshot = null;
      console.warn("No picture of the page", error);
    });
    return state.line;
  }, [state, uri]);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const page = shownPages.get(uri);
    if (page) {
      page.onScript = () => {
        clearTimeout(timer);
        timer = setTimeout(refresh, REST);
      };
    }
    return () => {
      clearTimeout(timer);
      if (page) page.onScript = undefined;
    };
  }, [refresh, uri]);

  useImperativeHandle(ref, () => ({
    async take() {
      await refresh();
      const file = state.snapshot?.file;
      if (!file || state.loaded === file) return file !== undefined;
      return new Promise((resolve) => {
        state.waiting.push(resolve);
        setShown(file);
      });
    },
  }));

  const settle = (isTaken: boolean) => {
    if (isTaken) {
      if (state.loaded && state.loaded !== shown) releaseCapture(state.loaded);
      state.loaded = shown;
    }
    for (const resolve of state.waiting.splice(0)) resolve(isTaken);
  };
  if (!shown) return null;
  return (
    <Image
      source={{ uri: shown }}
      fadeDuration={0}
      onLoad={() => settle(true)}
      onError={() => settle(false)}
      style={StyleSheet.absoluteFill}
    />
  );
}
