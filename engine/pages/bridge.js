// A phone's web view offers the app's message channel and runs its scripts. In a browser this page
// stands in a frame of the app, and the two messages below do the same. Only a parent page on this
// computer is listened to, and only it is told anything.
(() => {
  if (window.ReactNativeWebView || window.parent === window) return;
  const isApp = (origin) => /^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/.test(origin);
  let app = "";
  const waiting = [];
  const send = (text) => window.parent.postMessage({ type: "web-view-message", text }, app);
  window.ReactNativeWebView = { postMessage: (text) => (app ? send(text) : waiting.push(text)) };
  window.addEventListener("message", (event) => {
    if (event.source !== window.parent || !isApp(event.origin)) return;
    if (event.data?.type !== "web-view-script") return;
    app = event.origin;
    while (waiting.length) send(waiting.shift());
    // biome-ignore lint/security/noGlobalEval: running the app's scripts is what a web view does
    window.eval(event.data.script);
  });
})();
