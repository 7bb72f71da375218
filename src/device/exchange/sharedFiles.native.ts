import { useShareIntent } from "expo-share-intent";
import { useEffect, useRef } from "react";
import type { GivenFile } from "./givenFiles";
import { givenFile } from "./givenFiles.native";

/** Hears files that another app shares into this one. `onGivenUp`: the app went to the background with them. */
export function useSharedFiles(take: (files: GivenFile[]) => void, onGivenUp: () => void): void {
  const latest = useRef(take);
  latest.current = take;
  const { shareIntent } = useShareIntent({
    resetOnBackground: true,
    onResetShareIntent: onGivenUp,
  });
  const { files } = shareIntent;
  useEffect(() => {
    if (!files?.length) return;
    latest.current(
      files.map(({ path, fileName, mimeType }) => {
        const address = path.startsWith("/") ? `file://${path}` : path;
        return givenFile(address, fileName || address.slice(address.lastIndexOf("/") + 1), mimeType ?? "");
      }),
    );
  }, [files]);
}
