// A phone's web view cannot be moved from one place of the screen to another without loading its page anew: nothing is
// loaded ahead.

import type { WebViewHandle } from "./webView";

export const preloadPage = (_uri: string, _onLoadEnd: (view: WebViewHandle) => void): void => {};

export const dropPreloadedPage = (): void => {};
