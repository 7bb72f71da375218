import { ShareIntentModule, useShareIntent } from "expo-share-intent";
import { useEffect, useRef } from "react";
import { Platform } from "react-native";
import { files as storage } from "../storage/files";
import type { GivenFile } from "./givenFiles";
import { givenFile } from "./givenFiles.native";

/** What Android tells of each file. The app may read the address, but often not the place. */
interface LentFile {
  contentUri?: string;
  filePath?: string;
}

/** Hears files that another app shares into this one. `onGivenUp`: the app went to the background with them. */
export function useSharedFiles(take: (files: GivenFile[]) => void, onGivenUp: () => void): void {
  const latest = useRef(take);
  latest.current = take;
  const lent = useRef(new Map<string, string>()).current;
  const taken = useRef(new Set<string>()).current;
  // Before the package's own listener, which keeps the places only.
  useEffect(() => {
    const subscription = ShareIntentModule?.addListener("onChange", ({ value }: { value: unknown }) => {
      const { files } = Object(value) as { files?: LentFile[] };
      for (const { contentUri, filePath } of files ?? [])
        if (contentUri && filePath) lent.set(`file://${filePath}`, contentUri);
    });
    return () => subscription?.remove();
  }, [lent]);
  const { shareIntent } = useShareIntent({
    resetOnBackground: true,
    onResetShareIntent: onGivenUp,
  });
  const { files } = shareIntent;
  useEffect(() => {
    // iOS tells of the same files again when the app comes to the front. There each has a place of its own.
    const isFresh = (path: string) => Platform.OS !== "ios" || !taken.has(path);
    // On Android another app can name any file, also this one's settings.
    const isForeign = (path: string) => !storage.isOwn(lent.get(path) ?? "");
    const fresh = files?.filter(({ path }) => isFresh(path) && isForeign(path)) ?? [];
    if (fresh.length === 0) return;
    for (const { path } of fresh) taken.add(path);
    latest.current(
      fresh.map(({ path, fileName, mimeType }) => {
        const address = lent.get(path);
        const copy = address || path.startsWith("/") ? addressOf(path.replace(/^file:\/\//, "")) : path;
        const name = fileName || (address ?? copy).slice((address ?? copy).lastIndexOf("/") + 1);
        return givenFile(address ?? copy, name, mimeType ?? "", copy);
      }),
    );
  }, [files, lent, taken]);
}

const addressOf = (path: string) => `file://${path.split("/").map(encodeURIComponent).join("/")}`;
