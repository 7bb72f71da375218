// A phone's app is never loaded anew on the screen where it was.

export function rememberInWindow(_name: string, _value: string): void {}

export function rememberedInWindow(_name: string): string {
  return "";
}
