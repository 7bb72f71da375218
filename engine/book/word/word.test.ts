import { expect, it } from "vitest";
import { makeDocx, paragraph, run } from "../../test/makeWord";
import { readDoc } from "../doc/doc";
import { readDocx } from "../docx/docx";
import { readRtf } from "../rtf/rtf";
import { openZip } from "../zip";
import { pageOf } from "./html";
import type { WordDocument } from "./model";

const bodyOf = (document: WordDocument) =>
  pageOf(document).html.replace(/^.*<body[^>]*>|\n|<col [^>]*>/gs, "");
const rtf = (content: string) => bodyOf(readRtf(Buffer.from(`{\\rtf1${content}}`, "latin1")));
const docx = async (body: string) => bodyOf(await readDocx(openZip(makeDocx(body))));

it.each([
  [874, 222, "e4b7c2", "ไทย"],
  [932, 128, "955c8ea6", "表示"],
  [936, 134, "d6d0cec4", "中文"],
  [949, 129, "c7d1b1db", "한글"],
  [950, 136, "a4a4a4e5", "中文"],
  [1250, 238, "bff3b3e6", "żółć"],
  [1251, 204, "ece8f0", "мир"],
  [1253, 161, "f6f9f2", "φως"],
  [1254, 162, "fdfef0", "ışğ"],
  [1255, 177, "e0e5f8", "אור"],
  [1256, 178, "e4e6d1", "نور"],
  [10000, 77, "8e9f", "éü"],
])("reads RTF in code page %i, named by the file or by a font", (codePage, charset, hex, text) => {
  const bytes = hex.replace(/../g, "\\'$&");
  expect(rtf(`\\ansicpg${codePage} ${bytes}`)).toBe(`<p>${text}</p>`);
  expect(rtf(`\\ansicpg1252{\\fonttbl{\\f1\\fcharset${charset} A;}}\\f1 ${bytes}`)).toBe(`<p>${text}</p>`);
});

it.each([
  [
    "a font that is called Western wrongly",
    String.raw`\ansicpg1251{\fonttbl\f0\fcharset0 A;}\'ec\'e8\'f0`,
    "<p>мир</p>",
  ],
  [
    "a Western font in a Russian file",
    String.raw`\ansicpg1251{\fonttbl\f0\fcharset0 A;}caf\'e9`,
    "<p>café</p>",
  ],
  [
    "Japanese after a Western font",
    String.raw`\ansicpg932{\fonttbl\f0\fcharset0 A;}\dbch\'82\'a0`,
    "<p>あ</p>",
  ],
  [
    "a bullet of one byte in a font that is called Japanese",
    String.raw`\ansicpg1252{\fonttbl\f0\fcharset128 A;}\dbch\af0\loch\f0 \'b7`,
    "<p>·</p>",
  ],
  ["the letters of DOS", String.raw`\pc\'81`, "<p>ü</p>"],
  ["stand-ins for Unicode", String.raw`\uc2\u-10179\'3f\'3f\u-8704??{\uc0\u233}!`, "<p>😀é!</p>"],
  ["symbol fonts", String.raw`{\fonttbl{\f1\fcharset2 Symbol;}}{\f1 a}a`, "<p>αa</p>"],
  ["braces in binary data", String.raw`a{\*\x\bin2 }}}b`, "<p>ab</p>"],
  ["a link to a script", String.raw`{\field{\*\fldinst HYPERLINK "javascript:x"}{\fldrslt a}}`, "<p>a</p>"],
  [
    "readings",
    String.raw`{\field{\*\fldinst EQ \\o\\ad(\\s\\up 9(a),b)}}`,
    "<p><ruby>b<rt>a</rt></ruby></p>",
  ],
  [
    "a table in a table",
    String.raw`\intbl\itap2 a\nestcell{\*\nesttableprops\trowd\cellx9\nestrow}{\nonesttables\par}\itap1 b\cell\row`,
    "<table><tr><td><table><tr><td><p>a</p></td></tr></table><p>b</p></td></tr></table>",
  ],
  [
    "figures beside a cell of many lines",
    String.raw`\trowd\cellx9\cellx999\intbl\par Tax\par Total\cell 2006\par 7\line 8\cell\row`,
    '<table><tr><td></td><td><p>2006</p></td></tr><tr class="goes-on"><td><p>Tax</p></td><td><p>7</p></td></tr>' +
      '<tr class="goes-on"><td><p>Total</p></td><td><p>8</p></td></tr></table>',
  ],
  [
    "a letterhead that is only a picture",
    String.raw`{\header{\pict\picwgoal600\pichgoal600 00}\par}{\headerf{\pict\picwgoal600\pichgoal600 00}\par}a`,
    '<p>a</p><hr><div class="aside"><p><img src="/pictures/0" alt="" width="40" height="40"></p></div>',
  ],
  ["a row that never ends", String.raw`\intbl a\cell\pard b`, "<p>a</p><p>b</p>"],
  [
    "lines that are headings by their looks",
    String.raw`{\fs40 A}\par bb.\par cc.\par dd.`,
    "<h2>A</h2><p>bb.</p><p>cc.</p><p>dd.</p>",
  ],
])("reads RTF with %s", (_, content, html) => {
  expect(rtf(content)).toBe(html);
});

const fieldMark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
const box = `<w:txbxContent>${paragraph(run("box"))}</w:txbxContent>`;
const letter = (text: string) => `<m:r><m:t>${text}</m:t></m:r>`;

it.each([
  [
    "a field's result, not its instruction",
    `${fieldMark("begin")}<w:r><w:instrText>REF "a" \\h</w:instrText></w:r>${fieldMark("separate")}${run("there")}${fieldMark("end")}`,
    '<p><a href="#a">there</a></p>',
  ],
  [
    "a text box once, though the file has it twice",
    `<mc:AlternateContent><mc:Choice Requires="wps"><w:drawing>${box}</w:drawing></mc:Choice><mc:Fallback><w:pict>${box}</w:pict></mc:Fallback></mc:AlternateContent>`,
    '<div class="box"><p>box</p></div>',
  ],
  [
    "a formula",
    `<m:oMath><m:f><m:num>${letter("x")}</m:num><m:den>${letter("2")}</m:den></m:f></m:oMath>`,
    "<p><math><mrow><mfrac><mrow><mi>x</mi></mrow><mrow><mn>2</mn></mrow></mfrac></mrow></math></p>",
  ],
  ["no markup out of a colour", run("a", '<w:color w:val="&quot;&gt;&lt;b&gt;"/>') + run("bc"), "<p>abc</p>"],
])("shows of a DOCX %s", async (_, runs, html) => {
  expect(await docx(paragraph(runs))).toBe(html);
});

it.each([
  ["Russian", 0x419, 1, "\xec\xe8\xf0\r\x13 DATE \x14today\x15\r", "<p>мир</p><p>today</p>"],
  ["Chinese, two bytes a character", 0x404, 2, "\xe5\xa4a\0\r\0", "<p>文a</p>"],
])("reads the text of Word 6 in %s", (_, language, width, text, html) => {
  const file = Buffer.alloc(1024);
  const head = {
    0: 0xa5dc,
    2: 101,
    6: language,
    10: (width - 1) << 12,
    24: 768,
    28: 768 + text.length,
    52: text.length / width,
  };
  for (const [at, value] of Object.entries(head)) file.writeUInt16LE(value, Number(at));
  file.write(text, 768, "latin1");
  expect(bodyOf(readDoc(file))).toBe(html);
});
