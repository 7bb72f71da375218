// Hands a text to an activity of another app, as Android's "process text" does. A computer has none.

export interface TextActivity {
  packageName?: string;
  className?: string;
  /** Takes the text to the app on a system that has no such activities. */
  link?: string;
}

/** False when there is no such app. */
export async function startTextActivity(_activity: TextActivity, _text: string): Promise<boolean> {
  return false;
}
