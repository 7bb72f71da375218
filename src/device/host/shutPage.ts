// A window whose host has ended. Anybody on the computer can take the host's port, and would get what the window asks for
// there: a script that they answered with could do all that the app can, and addresses of pictures and books hold secrets.

/** From now on the page and its frames load nothing. What they show stays, so that text can be copied. */
export function shutPage(): void {
  if (!globalThis.document) return;
  addPolicy();
  for (const { src, contentWindow } of document.querySelectorAll("iframe")) {
    const veldoScript = `(${addPolicy})()`;
    if (/^http/.test(src)) contentWindow?.postMessage({ veldoScript }, new URL(src).origin);
  }
}

/** Runs in frames too, where it knows nothing else of this file. */
function addPolicy(): void {
  const policy = document.createElement("meta");
  const content = "default-src 'none'; img-src data: blob:; style-src 'unsafe-inline'";
  document.head.append(Object.assign(policy, { httpEquiv: "Content-Security-Policy", content }));
}
