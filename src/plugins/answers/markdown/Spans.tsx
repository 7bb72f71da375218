// The pieces within a line of markdown. An answer is foreign: its HTML is shown as text, and a picture only by its name.

import { decodeHTML } from "entities/decode";
import type { Token } from "marked";
import { createElement, Fragment, lazy, type ReactNode, Suspense } from "react";
import { Platform, StyleSheet, Text } from "react-native";
import { WebLink } from "../WebLink";
import type { MarkdownStyle } from "./getMarkdownStyle";
import { type Piece, piecesOf } from "./readMarkdown";

export const monospace = Platform.select({ ios: "Menlo", default: "monospace" });

const Formula = lazy(() => import("@/device/pages/formula").then((loaded) => ({ default: loaded.Formula })));

/** The pieces of a text have no name but their place. */
export const inOrder = (children: readonly ReactNode[]) => createElement(Fragment, null, ...children);

export function Spans({ tokens, colors }: { tokens?: readonly Token[]; colors: MarkdownStyle }) {
  return inOrder(piecesOf(tokens).map((piece) => spanOf(piece, colors)));
}

function spanOf(piece: Piece, colors: MarkdownStyle): ReactNode {
  const inner = "tokens" in piece && piece.tokens && <Spans tokens={piece.tokens} colors={colors} />;
  switch (piece.type) {
    case "strong":
    case "em":
      return <Text style={styles[piece.type]}>{inner}</Text>;
    case "del":
      return <Text style={[styles.del, { color: colors.struck }]}>{inner}</Text>;
    case "codespan":
      return <Text style={[styles.code, colors.code]}>{piece.text}</Text>;
    case "link":
    case "image":
      return (
        <WebLink href={piece.href} style={{ color: colors.link }}>
          {piece.text ? inner || piece.text : piece.href}
        </WebLink>
      );
    case "formula":
    case "formulaBlock":
      return (
        <Suspense fallback={piece.text}>
          <Formula tex={piece.text} isBlock={piece.type === "formulaBlock"} />
        </Suspense>
      );
    case "br":
      return "\n";
    case "checkbox":
      return piece.checked ? "☑ " : "☐ ";
    case "html":
      // The one way to break a line in a table.
      return /^<br\s*\/?>$/i.test(piece.raw) ? "\n" : piece.raw.trimEnd();
    default:
      return inner || ("text" in piece ? decodeHTML(piece.text) : piece.raw);
  }
}

const styles = StyleSheet.create({
  strong: { fontWeight: "bold" },
  em: { fontStyle: "italic" },
  del: { textDecorationLine: "line-through" },
  code: { fontFamily: monospace, borderRadius: 4, paddingHorizontal: 3 },
});
