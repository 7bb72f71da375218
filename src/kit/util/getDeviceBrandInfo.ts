const brands = {
  isOPPO: ["oppo"],
  isOnePlus: ["oneplus", "一加"],
  isMotorola: ["motorola"],
  isVivo: ["vivo"],
} as const;

/** Detects brands that need workarounds from the device's name, manufacturer, model and brand. */
export function getDeviceBrandInfo(
  deviceTexts: readonly (string | null | undefined)[],
): Record<keyof typeof brands, boolean> {
  const texts = deviceTexts.map((text) => (text ?? "").toLowerCase());
  const names = (marks: readonly string[]) => marks.some((mark) => texts.some((text) => text.includes(mark)));
  return {
    isOPPO: names(brands.isOPPO),
    isOnePlus: names(brands.isOnePlus),
    isMotorola: names(brands.isMotorola),
    isVivo: names(brands.isVivo),
  };
}
