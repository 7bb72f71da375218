// Plays a sample of a voice, one at a time. It stops when the screen closes; a sample that arrives after another was
// chosen is not played.

import { useEffect, useState } from "react";
import { playSample } from "@/device/sound/audioPlayer";
import { speech } from "@/device/sound/speech";
import { buildSettings } from "@/kit/config/buildSettings";
import { SpeechList } from "@/kit/config/voices/speechList";
import { i18n } from "@/locales/i18n";
import { getVoicePlugin, noSound } from "@/plugins/registry";
import { getTTSAudio } from "@/services/account/readerApi";
import { getServerRegion } from "@/services/account/serverRegion";
import { withSecrets } from "@/services/records/pluginRecords";
import { toast } from "@/services/toast";
import { useReaderStore } from "@/stores/readerStore";
import { saveServerAudio } from "../player/clipFiles";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "../player/clipList";
import { describeFailure } from "../player/readAloud";
import type { Voice } from "./voiceLists";

const anySample = "Hello, this is a text to speech demo.";

/**
 * Looks the list up by the part before the first hyphen, so "en-US" finds the entry with the code
 * "en". Without such an entry the result is undefined, and the spoken text falls back to
 * `anySample`.
 */
const sampleOf = ({ language }: Voice) =>
  SpeechList.find(({ code }) => code === language.split("-")[0])?.example;

/** Returns the voice that is playing, and a function that plays another one or none. */
export function usePreview(): [Voice | null, (voice: Voice | null) => void] {
  const [voice, setVoice] = useState<Voice | null>(null);
  useEffect(() => {
    if (!voice) return;
    useReaderStore.getState().setIsAudioPlaying(false);
    // React calls the returned function before the effect runs for another voice and when the
    // screen unmounts. It also runs after a sample has ended by itself, because `setVoice(null)`
    // changes the dependency, so stopping twice must do no harm.
    return startPreview(voice, (error) => {
      if (error) toast.error(describeFailure(error, voice.engine), { duration: 6_000 });
      setVoice(null);
    });
  }, [voice]);
  return [voice, setVoice];
}

/** Returns a function that stops it. */
function startPreview(voice: Voice, onEnd: (error?: unknown) => void): () => void {
  if (voice.engine === SYSTEM_ENGINE) {
    const { identifier: voiceId, language } = voice;
    speech.speak([{ text: sampleOf(voice) ?? anySample, voiceId, language, rate: 1, pitch: 1 }], onEnd);
    return speech.stop;
  }
  const ending = new AbortController();
  const { signal } = ending;
  // Does nothing until a sample plays, so the preview can be stopped while its audio is still
  // being generated.
  let silence = () => {};
  const play = (address: string | null, otherwise?: () => void) => {
    if (signal.aborted) return;
    toast.dismiss("generatingAudio");
    // A recorded sample that fails leads to `synthesize`, which calls `play` without `otherwise`.
    // A second failure therefore ends the preview instead of starting another attempt.
    const failed = otherwise ?? (() => onEnd(new Error(noSound)));
    if (address) silence = playSample(address, (hasFailed) => (hasFailed ? failed() : onEnd()));
    else onEnd();
  };
  const synthesize = () => {
    toast.loading(i18n.t("Loading audio, please wait..."), { id: "generatingAudio" });
    makeSample(voice, signal).then(play, (error) => {
      // After a stop, `onEnd` would call `setVoice(null)` and so cancel a voice that was chosen in
      // the meantime.
      if (signal.aborted) return;
      console.error("Error generating audio:", error);
      onEnd(error);
    });
  };
  // Kokoro voices try the recording first in any case, Azure voices only if their language has no
  // example text.
  const isPrepared = voice.family === "Kokoro" || (voice.family === "Azure" && !sampleOf(voice));
  // If the server has no recorded sample, it generates one.
  if (isPrepared) play(preparedSample(voice), synthesize);
  else synthesize();
  return () => {
    ending.abort();
    silence();
    // After an abort `play` returns before it dismisses the message, so that has to happen here.
    toast.dismiss("generatingAudio");
  };
}

function preparedSample({ identifier }: Voice): string {
  const host = getServerRegion() === "china" ? buildSettings.sampleCNUrl : buildSettings.sampleUrl;
  return `${host}/tts_samples/${identifier}.mp3`;
}

/** Null if the server has refused; the API client has shown the reason. */
async function makeSample(voice: Voice, signal: AbortSignal): Promise<string | null> {
  const text = sampleOf(voice) ?? anySample;
  if (voice.engine !== OFFICIAL_ENGINE) {
    const config = await withSecrets(voice.engine, voice.config);
    // Without a plugin for the engine, or without a path from it, the result is null and the
    // preview ends with no error message.
    return (await getVoicePlugin(voice.engine)?.getAudioPath(text, 1, config, signal)) ?? null;
  }
  const { language, identifier } = voice;
  const reply = await getTTSAudio(text, language, identifier, 1, 1, false, signal);
  const audio = reply?.data?.audio_base64;
  return audio ? saveServerAudio(`demo-${voice.identifier}`, audio) : null;
}
