// Fakes for native views and modules of packages that are not Expo's.

import { View } from "react-native";

export default View;

export const captureRef = async () => "file:///still.png";
export const releaseCapture = () => {};

export const getVolume = async () => ({ volume: 0.5 });
export const setVolume = async () => {};
export const showNativeVolumeUI = async () => {};
export const addVolumeListener = () => ({ remove() {} });

export const CloudStorageScope = { Documents: "documents", AppData: "app_data" };
export class CloudStorage {}
