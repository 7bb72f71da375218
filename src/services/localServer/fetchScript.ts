// Loads the reader engine's script into a web view's page.

import type { WebViewHandle } from "@/device/pages/webView";
import { assetDirectory, files } from "@/device/storage/files";
import { escapeString } from "@/kit/text/textConversion";
import { AppConfig } from "../appConfig";
import { servedFolder } from "./websiteServer";

/**
 * Lies among the app's assets, outside the web root, so the server can't deliver it from there.
 */
const shippedScript = files.join(assetDirectory, "lib", "pavrik.min.txt");

/** The page posts {event: "script-loaded"} when the engine is ready. */
export async function fetchScript(
  webViewRef: { readonly current: WebViewHandle | null },
  serverUrl: string,
): Promise<void> {
  try {
    // Without the asset nothing is injected, and the page hears neither the event nor an error.
    if (!(await files.info(shippedScript)).exists) return;
    const name = `pavrik-${AppConfig.version}.min.js`;
    // The copy has to end before the injection, because the page asks for the file at once.
    await files.copy(shippedScript, files.join(servedFolder, "lib", "pavrik", name));
    // The time makes each address a new one, so no cached answer is used.
    const address = `${serverUrl}/dav/lib/pavrik/${name}?t=${Date.now()}`;
    webViewRef.current?.injectJavaScript(loaderOf(address));
  } catch (error) {
    console.error("Error fetching script:", error);
  }
}

/**
 * The closing `true` gives the script a plain result; without one, injected code can fail silently
 * in a web view.
 */
function loaderOf(address: string): string {
  return `(() => {
    const tell = (message) => window.ReactNativeWebView.postMessage(JSON.stringify(message));
    const script = document.createElement("script");
    script.src = "${escapeString(address)}";
    script.onload = () => tell({ event: "script-loaded" });
    script.onerror = () => tell({ error: "脚本加载失败" });
    document.head.appendChild(script);
  })();
  true;`;
}
