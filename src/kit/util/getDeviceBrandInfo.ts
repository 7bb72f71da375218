const brands = {
  isOPPO: ["oppo"],
  isOnePlus: ["oneplus", "一加"],
  isMotorola: ["motorola"],
  isVivo: ["vivo"],
} as const;

/** Finds the brands that need special care in what a device says about itself: its name, maker, model, brand. */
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
