// Styles for what the features add to the text, as far as the app's own sheet cannot define them: some depend on the
// surrounding font size, for example.

import type { PageView } from "./pageView";

// A mark hides its text by a font size of 0, which makes relative sizes useless inside it. So the surrounding font
// size is passed down as a length.
const css = `
@property --pavrik-size{syntax:"<length>";inherits:true;initial-value:18px}
body :not(pavrik-mark){--pavrik-size:1em}
html:not(#a#b) .pavrik-text-rule-replace::after{font-size:var(--pavrik-size) !important}
:is(h1,h2,h3,h4,h5,h6) .pavrik-hyphen::after{content:none}
rt,rp{-webkit-user-select:none;user-select:none}
[data-pavrik-light] .pavrik-filled{color:#1d1d1d}
.pavrik-bionic{font-weight:bold}
html:not(#a#b) :is(.pavrik-flat,.pavrik-flat *){text-indent:0 !important}
.pavrik-own-indent{font-size:0 !important}
.pavrik-translation-host::after{white-space:pre-line}
.pavrik-source{position:absolute !important;inline-size:100px;line-height:0 !important;font-size:1px !important;visibility:hidden !important;text-indent:0 !important}
`;

export function addMarkSheet({ document: doc, window }: PageView): void {
  const sheet = new (window as Window & typeof globalThis).CSSStyleSheet();
  sheet.replaceSync(css);
  doc.adoptedStyleSheets = [...doc.adoptedStyleSheets, sheet];
}
