// Lets the commands of the lock screen, the notification, headsets and cars act on the audio player, also while no screen
// of the app is in front. "Next" and "previous" are the read-aloud player's: the sentence may not be in the queue yet.

import { audioPlayer } from "@/device/sound/audioPlayer";

export async function PlaybackService(): Promise<void> {
  audioPlayer.addEventListener("RemotePlay", () => {
    // Nobody is there to read about a failure.
    ensureIOSPlaybackAudioSession()
      .then(audioPlayer.play)
      .catch(() => {});
  });
  audioPlayer.addEventListener("RemotePause", audioPlayer.pause);
  audioPlayer.addEventListener("RemoteStop", audioPlayer.stop);
}

/** To be called before a sound starts that is to go on in the background. */
export const ensureIOSPlaybackAudioSession = (): Promise<void> => audioPlayer.prepareOutput();
