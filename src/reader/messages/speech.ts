// Messages with the texts for read-aloud, which are split into sentences here.

import { splitSentences } from "@/kit/text/sentences";
import { useReaderStore } from "@/stores/readerStore";
import type { MessageHandlers } from "../session/readingSession";

/**
 * Turns the texts of incoming messages into lists of sentences and puts them in the reader store.
 * The nested lists are cut per text and then flattened, and the audio handlers keep the nested
 * form too.
 */
const cut = (texts: readonly string[]) => texts.map((text) => splitSentences(text));

export const speechMessages: MessageHandlers = {
  "visible-text": ({ nodeList }) => useReaderStore.getState().setVisibleNodeList(cut(nodeList).flat()),

  "audio-text": ({ nodeList, startIndex, chapterDocIndex: audioChapterDocIndex }) => {
    const rawNodeList = cut(nodeList);
    // startIndex counts texts, while the flat list counts sentences. With texts of 2, 3 and 1
    // sentences and a startIndex of 2, the result is 5.
    const audioStartIndex = rawNodeList.slice(0, startIndex).flat().length;
    useReaderStore.setState({
      rawNodeList,
      audioNodeList: rawNodeList.flat(),
      audioStartIndex,
      audioChapterDocIndex,
    });
  },

  "rest-audio-text": ({ nodeList }) => {
    // Read on arrival, so the chapters are stored with the chapter they were sent for.
    const { currentChapterDocIndex } = useReaderStore.getState();
    const chapters = nodeList.map((chapter) => {
      const rawAudioText = cut(chapter.audioText);
      return { ...chapter, rawAudioText, audioText: rawAudioText.flat() };
    });
    useReaderStore.setState({
      backgroundAudioNodeList: chapters,
      backgroundChapterDocIndex: currentChapterDocIndex,
    });
  },
};
