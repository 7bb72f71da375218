// A press on "Play" before there is a voice: the voice list opens, and a choice there leads back and begins the reading.

let whenChosen: (() => void) | null = null;

export function askForVoice(then: () => void): void {
  whenChosen = then;
}

export function voiceWasChosen(): void {
  whenChosen?.();
  whenChosen = null;
}

/** The list has closed without a choice. */
export function dropVoiceQuestion(): void {
  whenChosen = null;
}
