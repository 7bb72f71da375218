/*
 * Drives the speech queue with a fake browser synthesizer whose utterances end only when the test
 * calls their handlers, so each overlap of talks is played out by hand.
 */
import { expect, it, vi } from "vitest";
import { speech } from "./speech";

class Utterance {
  onend?: (() => void) | null;
  onerror?: (event: { error: string }) => void;
  constructor(readonly text: string) {}
}

it("speaks with a browser's voice, and calls nobody back for what it has dropped", async () => {
  const said: Utterance[] = [];
  vi.stubGlobal("SpeechSynthesisUtterance", Utterance);
  vi.stubGlobal("speechSynthesis", {
    getVoices: () => [{ voiceURI: "ann", name: "Ann", lang: "en-US" }],
    speak: (utterance: Utterance) => said.push(utterance),
    // Cancelling reports an error on the latest utterance, which must not reach `ended` because
    // its talk is already aborted.
    cancel: () => said.at(-1)?.onerror?.({ error: "interrupted" }),
  });
  const ended: unknown[] = [];
  const say = (...texts: string[]) =>
    speech.speak(
      texts.map((text) => ({ text, voiceId: "ann", language: "en-US", rate: 1, pitch: 1 })),
      (error) => ended.push(error ?? texts[0]),
    );

  say("stopped at once");
  speech.stop();
  say("overtaken");
  // Only one: the first talk was aborted before its text got as far as the synthesizer.
  await expect.poll(() => said.length).toBe(1);
  say("heard", "too");
  await expect.poll(() => said.map(({ text }) => text)).toEqual(["overtaken", "heard"]);
  said[1]?.onend?.();
  await expect.poll(() => said.map(({ text }) => text)).toEqual(["overtaken", "heard", "too"]);
  // "too" was spoken only after "heard" had ended, and "overtaken" left no error here.
  expect(ended).toEqual(["heard"]);
  speech.stop();
  said[2]?.onend?.();
  expect(ended).toEqual(["heard"]);
});
