import { ShareIntentModule, useShareIntent } from "expo-share-intent";
import { useEffect, useRef } from "react";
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
    if (!files?.length) return;
    latest.current(
      files.map(({ path, fileName, mimeType }) => {
        const address = path.startsWith("/") ? addressOf(path) : (lent.get(path) ?? path);
        return givenFile(address, fileName || address.slice(address.lastIndexOf("/") + 1), mimeType ?? "");
      }),
    );
  }, [files, lent]);
}

const addressOf = (path: string) => `file://${path.split("/").map(encodeURIComponent).join("/")}`;
