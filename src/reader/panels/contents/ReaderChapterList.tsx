// The table of contents with all its levels.

import { useMemo } from "react";
import { useReaderStore } from "@/stores/readerStore";
import { ChapterRows, useCurrentChapter } from "./ChapterRows";
import { flattenChapters } from "./chapters";

/**
 * Lists the contents of all levels in one run. The tree is flattened depth first, and again only
 * when the store holds another list.
 */
export function ReaderChapterList() {
  const entries = useReaderStore((state) => state.currentChapterList);
  const rows = useMemo(() => flattenChapters(entries), [entries]);
  return <ChapterRows rows={rows} size={rows.length} marked={useCurrentChapter(rows)} rowsAbove={2} />;
}
