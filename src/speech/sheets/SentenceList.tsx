// The chapter's sentences. The current one is kept near the top.

import { FlashList, type FlashListRef } from "@shopify/flash-list";
import { useCallback, useEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import type { SpeechNode } from "../player/clipList";
import type { ReadAloud } from "../player/readAloud";

/** The space above the current sentence. */
const ROOM = 100;

export function SentenceList({ readAloud }: { readAloud: ReadAloud }) {
  const t = useT();
  const nodes = useStore(readAloud.view, (view) => view.nodes);
  if (nodes?.length) return <Sentences nodes={nodes} readAloud={readAloud} />;
  return (
    <View style={styles.empty}>
      <Text style={styles.other}>{t(nodes ? "Empty" : "Loading audio text...")}</Text>
    </View>
  );
}

function Sentences({ nodes, readAloud }: { nodes: readonly SpeechNode[]; readAloud: ReadAloud }) {
  const current = Math.min(
    useStore(readAloud.view, (view) => view.index),
    nodes.length - 1,
  );
  const list = useRef<FlashListRef<SpeechNode>>(null);
  const [first] = useState(current);
  /** The list has loaded and is not scrolling to a distant row. */
  const [isSteady, setSteady] = useState(false);
  const reached = useRef(first);

  useEffect(() => {
    if (!isSteady || !list.current) return;
    const { startIndex, endIndex } = list.current.computeVisibleIndices();
    const isNear = current === reached.current || (current >= startIndex - 2 && current <= endIndex + 2);
    reached.current = current;
    if (isNear) {
      const offset = Math.max(0, (list.current.getLayout(current)?.y ?? 0) - ROOM);
      list.current.scrollToOffset({ offset, animated: !useManagerStore.getState().isEinkMode });
      return;
    }
    // `scrollToIndex` approaches its row in steps, so it is used only for distant rows, whose position is not known
    // yet.
    setSteady(false);
    void list.current.scrollToIndex({ index: current, viewOffset: -ROOM }).then(() => setSteady(true));
  }, [current, isSteady]);

  // Each row subscribes to the player itself: a new sentence renders two rows, not the whole list.
  const renderItem = useCallback(
    ({ item, index }: { item: SpeechNode; index: number }) => (
      <Sentence text={item.text} index={index} readAloud={readAloud} />
    ),
    [readAloud],
  );
  return (
    <FlashList
      ref={list}
      data={nodes}
      initialScrollIndex={first || undefined}
      initialScrollIndexParams={{ viewOffset: -ROOM }}
      onLoad={() => setSteady(true)}
      renderItem={renderItem}
    />
  );
}

function Sentence({ text, index, readAloud }: { text: string; index: number; readAloud: ReadAloud }) {
  const isCurrent = useStore(readAloud.view, (view) => view.index === index);
  return (
    <Touchable aria-current={isCurrent} onPress={() => readAloud.player.select(index)} style={styles.row}>
      <Text style={[styles.sentence, !isCurrent && styles.other]}>{text}</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  empty: { flex: 1, alignItems: "center", justifyContent: "center" },
  row: { paddingHorizontal: 24, paddingVertical: 8 },
  sentence: { fontSize: 16, textAlign: "center" },
  // Scaled, because another font size would change the line breaks and make the rows jump.
  other: { opacity: 0.5, transform: [{ scale: 15 / 16 }] },
});
