// The PDF view of a phone's system. What `pdfView.tsx` promises holds here too.

import { type EngineErrorText, engineErrorTexts, type OutlineEntry } from "@engine/protocol";
import { File } from "expo-file-system";
import { useEffect, useImperativeHandle, useRef, useState } from "react";
import { StyleSheet } from "react-native";
import Pdf, { type PdfRef, type TableContent } from "react-native-pdf";
import { readableAddress } from "../storage/addresses.native";
import type { PdfViewProps } from "./pdfView";

export function PdfView({ ref, path, password, title, settings, ...handlers }: PdfViewProps) {
  const view = useRef<PdfRef>(null);
  // The effect below runs again only for a new path, yet its search may fail after later renders.
  // Through this ref the error reaches the handlers of the latest one.
  const latest = useRef(handlers);
  latest.current = handlers;
  const [uri, setUri] = useState("");
  useEffect(() => {
    // An address that cannot be had and a file that does not exist end alike, as `notFound`. The
    // check comes before the address is set, so the view is not mounted for a missing file.
    const find = async () => {
      const address = await readableAddress(path);
      if (!new File(address).exists) throw new Error("There is no such file");
      setUri(address);
    };
    find().catch((error) => latest.current.onError(engineErrorTexts.notFound, error));
  }, [path]);
  useImperativeHandle(ref, () => ({
    // Uses only the page of the place. Before the view is mounted the call is dropped, not kept
    // for later.
    goTo: ({ page }) => view.current?.setPage(page),
    // The system's view hears no keys.
    requestFocus: () => {},
  }));
  // Holds until the effect has found the file.
  if (!uri) return null;
  const { page, isHorizontal, isPaged, isRtl, hasAnnotations, hasAntialiasing, spacing } = settings;
  return (
    <Pdf
      ref={view}
      source={{ uri }}
      password={password}
      page={page}
      horizontal={isHorizontal}
      enablePaging={isPaged}
      enableRTL={isRtl}
      enableAnnotationRendering={hasAnnotations}
      enableAntialiasing={hasAntialiasing}
      spacing={spacing}
      // Pages that follow one another downwards fill the width.
      fitPolicy={isHorizontal || isPaged ? 2 : 0}
      onLoadComplete={(count, _path, _size, contents) => {
        // One event of this view stands for two of the props: the page count and outline go first,
        // then the word that a page can be seen. In the outline, a `pageIdx` of "12" becomes 12,
        // and one that is no number becomes 0.
        handlers.onLoaded(count, outlineOf(contents));
        handlers.onShown();
      }}
      onPageChanged={(now, count) => handlers.onPlaceChanged(now, count, "")}
      onPageSingleTap={handlers.onSingleTap}
      onPressLink={handlers.onLinkPressed}
      onError={(error) => handlers.onError(reasonOf(String(error)), error)}
      style={styles.view}
      {...{ accessibilityLabel: title }}
    />
  );
}

/** iOS gives the pages as texts, and a file without an outline has none of any kind. */
const outlineOf = (contents: TableContent[] | undefined): OutlineEntry[] =>
  Array.isArray(contents)
    ? contents.map(({ title, pageIdx, children }) => ({
        title,
        pageIndex: Number(pageIdx) || 0,
        children: outlineOf(children),
      }))
    : [];

/**
 * The error is told apart by its text alone, in upper or lower case: "Wrong Password" gives
 * `password`, while "Cannot open" gives `damaged`, as does everything else without that word.
 */
const reasonOf = (error: string): EngineErrorText =>
  /password/i.test(error) ? engineErrorTexts.password : engineErrorTexts.damaged;

const styles = StyleSheet.create({ view: { flex: 1, backgroundColor: "transparent" } });
