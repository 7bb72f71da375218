/*
 * Drives `DirectVoice` with a fake device that records each order and finishes a sentence only
 * when the test calls `end`. `readFrom` asks for the next sentence from within the end callback,
 * so `calls` shows when a new order reaches the device and when a sentence already queued is
 * merely awaited.
 */
import { expect, it } from "vitest";
import { DirectVoice } from "./directVoice";

it("gives the device many sentences while another app is in front, and each is said once", () => {
  let isInFront = true;
  let end: (error?: unknown) => void = () => {};
  const calls: string[][] = [];
  const device = {
    speak(orders: readonly { text: string }[], onEnd: typeof end) {
      calls.push(orders.map(({ text }) => text));
      end = onEnd;
    },
    stop() {},
  };
  const toSpeechOrder = (text: string) => ({ text, voiceId: "", language: "", rate: 1, pitch: 1 });
  const voice = new DirectVoice(device, toSpeechOrder, () => isInFront);
  const book = ["a", "b", "c", "d", "e"];
  const heard: string[] = [];
  const readFrom = (index: number): void => {
    if (book[index])
      voice.speak(book.slice(index), () => {
        heard.push(book[index] ?? "");
        readFrom(index + 1);
      });
  };
  readFrom(0);
  isInFront = false;
  end();
  end();
  isInFront = true;
  end();
  expect(calls).toEqual([["a"], ["b", "c", "d", "e"]]);
  // Pauses, and resumes with the interrupted sentence.
  voice.stop();
  // `stop` has emptied the queue, so `d` is ordered again, and alone, as the app is in front.
  readFrom(3);
  end();
  end();
  expect(calls.slice(2)).toEqual([["d"], ["e"]]);
  expect(heard).toEqual(book);
});
