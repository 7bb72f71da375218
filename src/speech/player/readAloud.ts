// Connects the player of one open book with the audio player, the stores and the reader.

import { Dimensions } from "react-native";
import { createStore } from "zustand";
import { closeSheetNamed } from "@/components/sheets/sheetRequests";
import { DeviceError } from "@/device/deviceError";
import { audioPlayer } from "@/device/sound/audioPlayer";
import { speech, synthesisFolder } from "@/device/sound/speech";
import { files } from "@/device/storage/files";
import { i18n } from "@/locales/i18n";
import { isVoiceKey, nearestSpeed } from "@/plugins/catalogue";
import { noSound } from "@/plugins/registry";
import { getPluginRequestError } from "@/plugins/serviceFailure";
import { endVisit } from "@/reader/messages/position";
import type { ReadingSession } from "@/reader/session/readingSession";
import { ServerRefusal } from "@/services/account/sessionClient";
import { ownReason } from "@/services/explainFailure";
import { CoverUtil } from "@/services/library/coverUtil";
import { navigation } from "@/services/navigation";
import { ensureNotificationPermission } from "@/services/notificationPermission";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { askForBatteryExemption } from "../batteryPrompt";
import { ensureIOSPlaybackAudioSession } from "../playbackService";
import { hasRoles } from "../voices/roles";
import { noDeviceVoices } from "../voices/voiceLists";
import { askForVoice, dropVoiceQuestion } from "../voices/voiceQuestion";
import { BookFollower } from "./bookFollower";
import { ClipFiles, remedyFor, toSpeechOrder } from "./clipFiles";
import { OFFICIAL_ENGINE, SYSTEM_ENGINE } from "./clipList";
import { DirectVoice } from "./directVoice";
import { Player, type PlayerPorts, type PlayerView } from "./player";
import { makeSpeechNodes, RoleAnalysis } from "./speechNodes";

type ReaderState = ReturnType<typeof useReaderStore.getState>;

/** After this time in front the system has given the audio focus back to the app. */
const RETURN_TIME = 3_000;
/** A cached clip loads faster than this, so that no toast flashes. */
const NOTICEABLE_WAIT = 300;
/** After this time the toast explains the delay. */
const LONG_WAIT = 5_000;

export class ReadAloud {
  readonly view = createStore<PlayerView>(() => ({
    nodes: null,
    index: 0,
    isPlaying: false,
    isWaiting: false,
  }));
  readonly player: Player;
  readonly #book: BookFollower;
  readonly #files = new ClipFiles();
  readonly #roles: RoleAnalysis;
  /** The next text from the book sets the position, even if another one is being read. */
  #isPlaceAsked = false;
  #wasOpened = false;
  #isInterrupted = false;
  #artwork: string | undefined;
  #cancelToast = () => {};

  constructor(private readonly session: ReadingSession) {
    this.#roles = new RoleAnalysis(session.left);
    this.#book = new BookFollower(session, (chapter) => this.player.receiveChapter(chapter, 0));
    this.player = new Player(this.#ports());
  }

  /** Subscribes to all events. The returned function unsubscribes and stops the sound. */
  connect(): () => void {
    const { player } = this;
    let wasWide = isWide();
    const { session } = this;
    let { openings } = session.screen.getState();
    const listeners = [
      audioPlayer.addEventListener("MediaItemTransition", ({ index, reason }) => {
        if (reason === "auto") player.clipBegan(audioPlayer.getQueue()[index]?.mediaId ?? "");
      }),
      audioPlayer.addEventListener("PlaybackStateChanged", ({ state }) => {
        if (state === "ended") player.queueEnded();
        if (state === "error") this.#discardClip();
      }),
      audioPlayer.addEventListener("RemotePlay", () => this.#hasVoice() && player.play()),
      audioPlayer.addEventListener("RemotePause", () => player.pause()),
      audioPlayer.addEventListener("RemoteStop", () => player.reset()),
      audioPlayer.addEventListener("RemoteNext", () => player.next()),
      audioPlayer.addEventListener("RemotePrevious", () => player.prev()),
      Dimensions.addEventListener("change", () => {
        if (wasWide !== isWide() && this.view.getState().isPlaying) player.reset();
        wasWide = isWide();
      }),
    ];
    const stops = [
      // The book is opened anew when the user returns from some screens, such as the voice list.
      session.screen.subscribe((now) => {
        if (session.stage !== "shown" || now.openings === openings) return;
        openings = now.openings;
        player.bookReopened();
      }),
      useReaderStore.subscribe((state, before) => this.#readerChanged(state, before)),
      useManagerStore.subscribe(({ appState, currentSheet }, before) => {
        if (appState === "active" && before.appState !== "active") {
          this.#book.catchUp();
          this.session.later(RETURN_TIME, () => void this.#wake().catch(console.warn));
          this.#refillSheet();
        }
        if (currentSheet === before.currentSheet) return;
        // The voices of the roles may have changed.
        if (before.currentSheet === "audioOptionSheet") {
          player.refresh();
          this.goOn();
        }
        if (currentSheet === "audioPlayerSheet") this.#sheetOpened();
        if (before.currentSheet === "audioPlayerSheet" && currentSheet === "") this.#sheetClosed();
      }),
    ];
    return () => {
      for (const listener of listeners) listener.remove();
      for (const stop of stops) stop();
      closeSheetNamed("audioPlayerSheet");
      dropVoiceQuestion();
      player.reset();
      if (this.#wasOpened) files.remove(synthesisFolder).catch(console.warn);
    };
  }

  /** For the play and pause button. */
  toggle(): void {
    if (this.view.getState().isPlaying) this.player.pause();
    else if (this.#hasVoice()) this.player.play();
    else this.#askForVoice();
  }

  /** Pauses while the user chooses another voice or other options. */
  interrupt(): void {
    this.#isInterrupted = this.view.getState().isPlaying;
    this.player.pause();
  }

  /** Reads on if `interrupt` has paused it. */
  goOn(): void {
    if (this.#isInterrupted) this.player.play();
    this.#isInterrupted = false;
  }

  /**
   * Opens the voice list. After a choice it returns here and starts reading, at `audioStartSentence` if there is one.
   */
  #askForVoice(audioStartSentence = ""): void {
    toast.plain(i18n.t("Please select a voice first"), { id: "setVoice", duration: 2_000 });
    useManagerStore.getState().setCurrentSheet("");
    askForVoice(() => {
      navigation.back();
      useReaderStore.setState({ audioStartSentence });
      useManagerStore.getState().setCurrentSheet("audioPlayerSheet");
      this.player.play();
    });
    navigation.push("/voice-list");
  }

  /** A phone call or another app may have stopped the sound without an event. */
  async #wake(): Promise<void> {
    const isSounding = () => this.view.getState().isPlaying && !this.view.getState().isWaiting;
    if (!isSounding()) return;
    if (audioPlayer.getQueue().length > 0) {
      if (!audioPlayer.isPlaying()) this.#playQueue();
    } else if (!(await speech.isSpeaking()) && isSounding()) {
      this.player.select(this.view.getState().index);
    }
  }

  #playQueue(): void {
    void ensureIOSPlaybackAudioSession();
    audioPlayer.play().catch((error) => {
      console.error("Error playing sound:", error);
      this.player.pause();
    });
  }

  #hasVoice(): boolean {
    return useReaderStore.getState().speechVoice !== "" || hasRoles(this.session.book.key);
  }

  #sheetOpened(): void {
    const { speechEngine, audioStartSentence, currentChapterDocIndex } = useReaderStore.getState();
    const { isAuthed, fetchUserInfo } = useManagerStore.getState();
    if (isAuthed && speechEngine === OFFICIAL_ENGINE) void fetchUserInfo();
    this.#wasOpened = true;
    CoverUtil.getCoverUri(this.session.book.key).then(
      (cover) => (this.#artwork = cover),
      (error) => console.error("Error fetching book cover:", error),
    );
    const { isPlaying } = this.view.getState();
    if (isPlaying && !audioStartSentence) return;
    this.#askForPlace();
    if (!isPlaying && this.player.chapter !== currentChapterDocIndex) this.player.reset();
    // Not during the sheet's animation.
    this.session.later(900, () => this.#book.fetchAhead());
  }

  /** If nothing was played, removes the highlight from the book. */
  #sheetClosed(): void {
    if (!this.player.isUntouched) return;
    this.#isPlaceAsked = false;
    this.player.reset();
    this.#book.unmark();
  }

  /** When reading has ended and the sheet is open, loads the sentences of the current page. */
  #refillSheet(): void {
    const { currentSheet, appState } = useManagerStore.getState();
    const isIdle = this.player.chapter === undefined && !this.player.isBetweenChapters;
    const isShown = currentSheet === "audioPlayerSheet" && appState === "active";
    if (isIdle && isShown && !this.#isPlaceAsked) this.#askForPlace();
  }

  #askForPlace(): void {
    this.#isPlaceAsked = true;
    this.#book.requestChapter();
  }

  #readerChanged(state: ReaderState, before: ReaderState): void {
    const voiceOf = (of: ReaderState) =>
      [of.speechVoice, of.speechEngine, of.speechLanguage, of.speechSpeed].join();
    // The sleep timer has run out, or the book was left.
    if (before.isAudioPlaying && !state.isAudioPlaying) this.player.pause();
    if (voiceOf(state) !== voiceOf(before)) this.player.refresh();
    if (before.isJumping && !state.isJumping && state.isAudioPlaying) this.#askForPlace();
    if (state.rawNodeList !== before.rawNodeList) this.#textCame(state);
  }

  #textCame(state: ReaderState): void {
    const { rawNodeList, audioChapterDocIndex, audioStartIndex, audioStartSentence, visibleNodeList } = state;
    const { player } = this;
    const { isPlaying } = this.view.getState();
    const isAsked = this.#isPlaceAsked;
    this.#isPlaceAsked = false;
    // Other features request the text, too.
    if (!isAsked && !isPlaying && !player.isBetweenChapters) return;
    const chapter = { index: audioChapterDocIndex, blocks: rawNodeList };
    const chosen = isAsked ? findSentence(rawNodeList.flat(), audioStartSentence, audioStartIndex) : -1;
    if (isAsked) state.setAudioStartSentence("");
    // While the nodes are being made there is no current sentence, which counts as visible.
    const current = player.sentence?.text ?? "";
    const isInSight =
      player.chapter === chapter.index && visibleNodeList.some((shown) => overlaps(shown, current));
    if (chosen >= 0 && !this.#hasVoice()) this.#askForVoice(audioStartSentence);
    else if (chosen >= 0) player.receiveChapter(chapter, chosen, true);
    else player.receiveChapter(chapter, audioStartIndex, isAsked && !isInSight);
  }

  #discardClip(): void {
    const item = audioPlayer.getQueue()[audioPlayer.getActiveMediaItemIndex() ?? -1];
    if (item) this.#files.discard(item.url).catch(console.warn);
    this.player.clipFailed(new Error(noSound));
  }

  #show(view: PlayerView): void {
    const before = this.view.getState();
    this.view.setState(view);
    if (!view.isPlaying) this.#refillSheet();
    if (view.isWaiting !== before.isWaiting || view.trouble !== before.trouble) this.#showWaiting(view);
    if (view.isPlaying || before.isPlaying) this.#showToSystem(view.isPlaying);
    // Until there is a clip to play, the voice may still fail.
    if (view.isPlaying && audioPlayer.getQueue().length > 0) endVisit(this.session.book.key);
    if (view.isPlaying === before.isPlaying) return;
    useReaderStore.getState().setIsAudioPlaying(view.isPlaying);
    if (!view.isPlaying) return;
    toast.dismiss("speechFailed");
    void ensureNotificationPermission();
    askForBatteryExemption();
  }

  #showToSystem(isPlaying: boolean): void {
    const title = useReaderStore.getState().currentChapter;
    audioPlayer.showToSystem({ title, artist: this.session.book.name, artworkUrl: this.#artwork }, isPlaying);
  }

  #showWaiting({ isWaiting, trouble }: PlayerView): void {
    this.#cancelToast();
    if (!isWaiting) toast.dismiss("loadingAudio");
    if (!isWaiting || this.player.sentence?.speechEngine === SYSTEM_ENGINE) return;
    const show = (text: string) => toast.loading(text, { id: "loadingAudio" });
    if (trouble !== undefined) {
      show(i18n.t("Trying again: {{reason}}", { reason: this.#describe(trouble) }));
      return;
    }
    this.#cancelToast = later(NOTICEABLE_WAIT, () => {
      show(i18n.t("Loading audio, please wait..."));
      this.#cancelToast = later(LONG_WAIT, () =>
        show(i18n.t("The voice has not answered yet. If it is still loading, this can take a minute.")),
      );
    });
  }

  #describe(error: unknown): string {
    return describeFailure(error, this.player.sentence?.speechEngine);
  }

  #ports(): PlayerPorts {
    const { book } = this.session;
    return {
      later,
      book: this.#book,
      makeNodes: (chapter) => makeSpeechNodes(chapter, book.key, this.#roles),
      makeClip: (...order) => this.#files.make(...order),
      remedyFor,
      release(paths) {
        const passing = paths.filter((path) => path.startsWith(synthesisFolder));
        if (passing.length > 0) files.removeAll(passing).catch(console.warn);
      },
      queue: {
        add: (mediaId, url, { speechText, speechEngine }) =>
          audioPlayer.addMediaItem({
            mediaId,
            url,
            rate: rateOf(speechEngine),
            extras: { description: speechText },
          }),
        skipTo: audioPlayer.skipToIndex,
        play: () => this.#playQueue(),
        pause: audioPlayer.pause,
        clear: audioPlayer.clear,
        release: audioPlayer.release,
      },
      voice: new DirectVoice(
        {
          speak: (orders, onEnd) => speech.speak(orders, onEnd, () => endVisit(book.key)),
          stop: speech.stop,
        },
        toSpeechOrder,
        () => useManagerStore.getState().appState === "active",
      ),
      show: (view) => this.#show(view),
      giveUp: (error) => toast.error(this.#describe(error), { id: "speechFailed", duration: 8_000 }),
    };
  }
}

/** In the user's language. `engine` is the setting of the voice that failed. */
export function describeFailure(error: unknown, engine = SYSTEM_ENGINE): string {
  if (isVoiceKey(engine) || error instanceof ServerRefusal) return getPluginRequestError(engine, error);
  const isMissing = error instanceof DeviceError && error.code === "missing";
  return i18n.t(isMissing ? noDeviceVoices : ownReason(error, noSound));
}

/** Makes up for what the voice's service cannot speak faster or slower. */
function rateOf(engine: string): number {
  const { speechSpeed } = useReaderStore.getState();
  return isVoiceKey(engine) ? speechSpeed / nearestSpeed(engine, speechSpeed) : 1;
}

const overlaps = (one: string, other: string) => one.includes(other) || other.includes(one);

/**
 * Finds the sentence of a selection. Prefers one on the current page to an earlier one, and one that contains the
 * selection to a part of it.
 */
function findSentence(sentences: readonly string[], wanted: string, pageStart: number): number {
  const text = wanted.trim();
  if (!text) return -1;
  const searches = [
    (sentence: string, index: number) => index >= pageStart && sentence.includes(text),
    (sentence: string, index: number) => index >= pageStart && text.includes(sentence),
    (sentence: string) => overlaps(sentence, text),
  ];
  return searches.map((matches) => sentences.findIndex(matches)).find((index) => index >= 0) ?? -1;
}

function later(delay: number, action: () => void): () => void {
  const timer = setTimeout(action, delay);
  return () => clearTimeout(timer);
}

function isWide(): boolean {
  const { width, height } = Dimensions.get("screen");
  return width > height;
}
