// The available speech speeds, and the formatting of speed and remaining time.

export const speechSpeedConfig = [
  "0.25",
  "0.5",
  "0.75",
  "1.0",
  "1.25",
  "1.5",
  "1.75",
  "2.0",
  "3.0",
  "4.0",
  "5.0",
  "6.0",
  "7.0",
  "8.0",
].map((value) => ({ label: `${value}x`, value }));

export const formatSpeed = (speed: number): string => `${speed.toFixed(2)}x`;

export const formatTimerValue = (seconds: number): string =>
  [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, "0")).join(":");
