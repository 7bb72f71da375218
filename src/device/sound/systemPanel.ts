// The panel or lock screen on which the system shows what is being read aloud, and its buttons.

import { files } from "../storage/files";

export interface ShownItem {
  title: string;
  artist: string;
  artworkUrl?: string;
}

export type SystemCommand = "RemotePlay" | "RemotePause" | "RemoteStop" | "RemoteNext" | "RemotePrevious";

export function listenToSystem(hear: (command: SystemCommand) => void): void {
  const commands = {
    play: "RemotePlay",
    pause: "RemotePause",
    stop: "RemoteStop",
    nexttrack: "RemoteNext",
    previoustrack: "RemotePrevious",
  } as const;
  for (const action of Object.keys(commands) as (keyof typeof commands)[]) {
    navigator.mediaSession?.setActionHandler(action, () => hear(commands[action]));
  }
}

/** What is not playing is only shown if it was before. */
export function showToSystem({ title, artist, artworkUrl }: ShownItem, isPlaying: boolean): void {
  if (!navigator.mediaSession || !(isPlaying || navigator.mediaSession.metadata)) return;
  const artwork = artworkUrl
    ? [{ src: artworkUrl.startsWith("file:///") ? files.pageAddress(artworkUrl) : artworkUrl }]
    : [];
  navigator.mediaSession.metadata = new MediaMetadata({ title, artist, artwork });
  navigator.mediaSession.playbackState = isPlaying ? "playing" : "paused";
}

/** Nothing is read any more. */
export function leaveSystem(): void {
  if (!navigator.mediaSession) return;
  navigator.mediaSession.metadata = null;
  navigator.mediaSession.playbackState = "none";
}
