// What a window still knows after it was loaded anew. Other windows have their own.

export function rememberInWindow(name: string, value: string): void {
  sessionStorage.setItem(`veldo-${name}`, value);
}

export function rememberedInWindow(name: string): string {
  return sessionStorage.getItem(`veldo-${name}`) ?? "";
}
