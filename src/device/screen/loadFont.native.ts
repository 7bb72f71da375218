/*
 * Loads the font file at an address through Expo, under `family`.
 */
import { loadAsync } from "expo-font";

export const loadFont = (family: string, address: string): Promise<void> =>
  loadAsync(family, { uri: address });
