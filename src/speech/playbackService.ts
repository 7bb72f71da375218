// Media controls of the lock screen, the notification, headsets and cars, also while the app is in the background.
// "Next" and "previous" are handled by the read-aloud player, because the next sentence may not be in the queue yet.

import { audioPlayer } from "@/device/sound/audioPlayer";

export async function PlaybackService(): Promise<void> {
  audioPlayer.addEventListener("RemotePlay", () => {
    // No screen is open that could show a failure.
    ensureIOSPlaybackAudioSession()
      .then(audioPlayer.play)
      .catch(() => {});
  });
  audioPlayer.addEventListener("RemotePause", audioPlayer.pause);
  audioPlayer.addEventListener("RemoteStop", audioPlayer.stop);
}

/** Call it before starting a sound that is to go on in the background. */
export const ensureIOSPlaybackAudioSession = (): Promise<void> => audioPlayer.prepareOutput();
