// The table of contents, one level at a time.

import type { ChapterItem } from "@engine/protocol";
import { useState } from "react";
import { ListRow } from "@/components/base/ListRow";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { useReaderStore } from "@/stores/readerStore";
import { ChapterRows, useCurrentChapter } from "./ChapterRows";

/**
 * Shows one level of the contents and lets the reader step down into an entry and back up.
 * `opened` is the path of entries gone into: the subitems of its last one are listed, or the top
 * level while it is empty, and its length is passed on as the depth. The current chapter is sought
 * among the top entries, so it is marked on that level only.
 */
export function ReaderChapterCollapsedList() {
  const t = useT();
  const { isFromRight } = useLanguage();
  const top = useReaderStore((state) => state.currentChapterList);
  const current = useCurrentChapter(top, true);
  const [opened, setOpened] = useState<readonly ChapterItem[]>([]);
  const parent = opened.at(-1);
  return (
    <>
      {parent && (
        <ListRow
          icon={isFromRight ? "arrow-right" : "arrow-left"}
          label={t("Back")}
          onPress={() => setOpened(opened.slice(0, -1))}
        />
      )}
      <ChapterRows
        rows={parent?.subitems ?? top}
        size={top.length}
        marked={parent ? undefined : current}
        rowsAbove={0}
        depth={opened.length}
        onOpen={(row) => setOpened([...opened, row])}
      />
    </>
  );
}
