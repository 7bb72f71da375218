// Plays a queue of sounds, one after the other, and takes the commands of the device's media keys and of the panel in
// which the system shows what is playing.

import { createSound, prepareOutput, type Sound } from "./sound";
import { leaveSystem, listenToSystem, type ShownItem, showToSystem } from "./systemPanel";

export interface MediaItem {
  mediaId: string;
  /** A file of the app or a web address. */
  url: string;
  /** How fast it is played; 1, the default, is as it was recorded. The pitch stays. */
  rate?: number;
  extras?: Readonly<Record<string, string>>;
}

/** "ended": the last item has been played to its end. */
export type PlaybackState = "idle" | "buffering" | "ready" | "ended" | "error";

interface PlayerEvents {
  RemotePlay: undefined;
  RemotePause: undefined;
  RemoteStop: undefined;
  RemoteNext: undefined;
  RemotePrevious: undefined;
  MediaItemTransition: { index: number; reason: "auto" | "seek" | "playlistChanged" };
  PlaybackStateChanged: { state: PlaybackState };
}
type Listeners = { [Name in keyof PlayerEvents]: Set<(event: PlayerEvents[Name]) => void> };

const listeners: Listeners = {
  RemotePlay: new Set(),
  RemotePause: new Set(),
  RemoteStop: new Set(),
  RemoteNext: new Set(),
  RemotePrevious: new Set(),
  MediaItemTransition: new Set(),
  PlaybackStateChanged: new Set(),
};

let queue: readonly MediaItem[] = [];
let active = -1;
let state: PlaybackState = "idle";
let sound: Sound | null = null;
/** A second sound, which loads the next item while the first plays. They then change places. */
let ahead: { sound: Sound; item: MediaItem | null } | null = null;
let startService: (() => Promise<void>) | null = null;

export const audioPlayer = {
  /** Runs once, before the first sound, and answers the remote commands from then on. */
  registerPlaybackService(service: () => Promise<void>): void {
    startService = service;
    listenToSystem((command) => tell(command, undefined));
  },

  addEventListener<Name extends keyof PlayerEvents>(
    name: Name,
    listener: (event: PlayerEvents[Name]) => void,
  ): { remove: () => void } {
    listeners[name].add(listener);
    return { remove: () => listeners[name].delete(listener) };
  },

  getQueue: (): readonly MediaItem[] => queue,
  getActiveMediaItemIndex: (): number | undefined => (active < 0 ? undefined : active),
  getPlaybackState: (): PlaybackState => state,
  /** Also in the moment between two items, when the first has ended. */
  isPlaying: (): boolean => sound !== null && (sound.isPlaying() || (sound.hasEnded() && state !== "ended")),

  /** Where the system asks what a sound is for, it hears that this one goes on in the background. */
  prepareOutput,

  /** Shows in the system's panel what is read, until `release`: also by a voice of the device, which needs no queue. */
  showToSystem(item: ShownItem, isPlaying: boolean): void {
    showToSystem(item, isPlaying);
  },

  /** Puts an item at the end of the queue. The first one becomes the active one. */
  addMediaItem(item: MediaItem): void {
    queue = [...queue, item];
    if (active < 0) activate(0, "playlistChanged");
    else if (audioPlayer.isPlaying()) loadAhead();
  },

  async play(): Promise<void> {
    if (active < 0) return;
    const service = startService;
    startService = null;
    // Not waited for: a pause that follows at once has to find the sound started.
    void service?.();
    if (state === "ended") player().rewind();
    await player().play();
  },

  pause(): void {
    sound?.pause();
  },

  /** Ends the playing; the queue stays, and playing starts at the active item's beginning. */
  stop(): void {
    if (!sound) return;
    sound.pause();
    sound.rewind();
    setState("idle");
  },

  /** Empties the queue. The player may go on with other items. */
  clear(): void {
    queue = [];
    active = -1;
    if (ahead) ahead.item = null;
    for (const each of [sound, ahead?.sound]) each?.load(null);
    setState("idle");
  },

  /** The same, and nothing follows. */
  release(): void {
    audioPlayer.clear();
    for (const each of [sound, ahead?.sound]) each?.release();
    leaveSystem();
  },

  skipToIndex(position: number): void {
    if (!queue[position]) return;
    activate(position, "seek", audioPlayer.isPlaying());
  },
};

/** Plays one sound beside the queue, and answers the way to end it. After that, `onEnd` is not called. */
export function playSample(url: string, onEnd: (hasFailed: boolean) => void): () => void {
  let isWanted = true;
  const end = (hasFailed: boolean) => {
    if (!isWanted) return;
    isWanted = false;
    sample.release();
    onEnd(hasFailed);
  };
  const sample = createSound({ ended: () => end(false), failed: () => end(true) });
  sample.load(url);
  sample.play().catch(() => end(true));
  return () => {
    isWanted = false;
    sample.release();
  };
}

function tell<Name extends keyof PlayerEvents>(name: Name, event: PlayerEvents[Name]): void {
  for (const listener of listeners[name]) listener(event);
}

function setState(next: PlaybackState): void {
  if (next === state) return;
  state = next;
  tell("PlaybackStateChanged", { state });
}

function player(): Sound {
  sound ??= makeSound();
  return sound;
}

function makeSound(): Sound {
  const whenInUse = (act: () => void) => () => made === sound && act();
  const made = createSound({
    ready: whenInUse(() => setState("ready")),
    waiting: whenInUse(() => setState("buffering")),
    playing: whenInUse(() => {
      setState("ready");
      loadAhead();
    }),
    failed: whenInUse(() => setState("error")),
    ended: whenInUse(() => {
      if (active + 1 >= queue.length) setState("ended");
      // Started before anybody hears of it, who may want to pause.
      else activate(active + 1, "auto", true);
    }),
  });
  return made;
}

function loadAhead(): void {
  const item = queue[active + 1];
  if (!item || item === ahead?.item) return;
  ahead = { sound: ahead?.sound ?? makeSound(), item };
  ahead.sound.load(item.url, item.rate);
}

function activate(
  position: number,
  reason: PlayerEvents["MediaItemTransition"]["reason"],
  plays = false,
): void {
  const item = queue[position];
  if (!item) return;
  active = position;
  const before = player();
  if (ahead?.item === item && !ahead.sound.hasFailed()) {
    before.pause();
    [sound, ahead] = [ahead.sound, { sound: before, item: null }];
  } else before.load(item.url, item.rate);
  if (plays) void player().play();
  setState("buffering");
  tell("MediaItemTransition", { index: position, reason });
}
