// Lets the commands of the lock screen, the notification, headsets and cars act on the audio player, also while no screen
// of the app is in front.

import { audioPlayer } from "@/device/audioPlayer";

export async function PlaybackService(): Promise<void> {
  audioPlayer.addEventListener("RemotePlay", () => {
    // Nobody is there to read about a failure.
    ensureIOSPlaybackAudioSession()
      .then(audioPlayer.play)
      .catch(() => {});
  });
  audioPlayer.addEventListener("RemotePause", audioPlayer.pause);
  audioPlayer.addEventListener("RemoteStop", audioPlayer.stop);
  audioPlayer.addEventListener("RemoteNext", audioPlayer.skipToNext);
  audioPlayer.addEventListener("RemotePrevious", audioPlayer.skipToPrevious);
}

/** To be called before a sound starts that is to go on in the background. */
export const ensureIOSPlaybackAudioSession = (): Promise<void> => audioPlayer.prepareOutput();
