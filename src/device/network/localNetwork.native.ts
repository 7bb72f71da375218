// iOS asks its user before an app reaches servers in the network at home. The first contact fails meanwhile.

import { AppState, Platform } from "react-native";
import { DeviceError } from "../deviceError";

/** Until the question is on the screen. */
const QUESTION_TIME = 500;

/** Tries once more when the system has had a question to its user. */
export async function askingForNetwork<Result>(reach: () => Promise<Result>): Promise<Result> {
  try {
    return await reach();
  } catch (error) {
    const isUnreachable = error instanceof DeviceError && error.code === "unreachable";
    if (Platform.OS !== "ios" || !isUnreachable || !(await isAnswered())) throw error;
    return reach();
  }
}

/** Waits for the answer; false when there is no question. */
async function isAnswered(): Promise<boolean> {
  await new Promise((resume) => setTimeout(resume, QUESTION_TIME));
  if (AppState.currentState !== "inactive") return false;
  await new Promise<void>((resume) => {
    const subscription = AppState.addEventListener("change", (state) => {
      if (state === "inactive") return;
      subscription.remove();
      resume();
    });
  });
  return true;
}
