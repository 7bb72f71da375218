// If "Play" is pressed before a voice was chosen, the voice list opens. Choosing one there goes back and starts
// reading.

let whenChosen: (() => void) | null = null;

export function askForVoice(then: () => void): void {
  whenChosen = then;
}

export function voiceWasChosen(): void {
  whenChosen?.();
  whenChosen = null;
}

/** Call it when the list or the book was closed without a choice. */
export function dropVoiceQuestion(): void {
  whenChosen = null;
}
