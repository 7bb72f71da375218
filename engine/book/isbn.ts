/** The ISBN in an identifier, if its check digit is correct. */
export function isbnIn(identifier: string): string {
  const digits = identifier.replace(/^urn:isbn:/i, "").replace(/[\s-]/g, "");
  const found = digits.match(/(?:^|\D)(97[89]\d{10}|\d{9}[\dXx])$/)?.[1]?.toUpperCase();
  if (!found) return "";
  const sum = [...found].reduce((total, digit, i) => {
    const value = digit === "X" ? 10 : Number(digit);
    return total + value * (found.length === 13 ? (i % 2 ? 3 : 1) : 10 - i);
  }, 0);
  return sum % (found.length === 13 ? 10 : 11) === 0 ? found : "";
}
