// Creates a small document with all supported features, as DOCX and as RTF. `files/sea.doc` is the DOCX, saved by
// LibreOffice in the old format.

import { strToU8, zipSync } from "fflate";
import { makePng } from "./makePng";

const schemas = "http://schemas.openxmlformats.org";
const relationTypes = `${schemas}/officeDocument/2006/relationships`;
const names = `xmlns:w="${schemas}/wordprocessingml/2006/main" xmlns:r="${relationTypes}"
xmlns:wp="${schemas}/drawingml/2006/wordprocessingDrawing" xmlns:a="${schemas}/drawingml/2006/main"
xmlns:pic="${schemas}/drawingml/2006/picture" xmlns:m="${schemas}/officeDocument/2006/math"`;

export const run = (text: string, look = "") =>
  `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
export const paragraph = (runs: string, format = "") => `<w:p><w:pPr>${format}</w:pPr>${runs}</w:p>`;
const heading = (text: string) => paragraph(run(text), '<w:pStyle w:val="Chapter"/>');
const item = (text: string, level: number) =>
  paragraph(run(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="1"/></w:numPr>`);
const cell = (text: string, format = "") => `<w:tc><w:tcPr>${format}</w:tcPr>${paragraph(run(text))}</w:tc>`;
const level = (index: number, start: number, format: string, text: string) =>
  `<w:lvl w:ilvl="${index}"><w:start w:val="${start}"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`;
const size = 'cx="381000" cy="190500"';

const seaBody = [
  heading("One"),
  paragraph(`${run("It ")}${run("be", "<w:b/>")}${run("gan", "<w:b/>")}<w:r><w:footnoteReference w:id="2"/></w:r>
<w:del w:id="1" w:author="A"><w:r><w:delText>never</w:delText></w:r></w:del>${run("secret", "<w:vanish/>")}${run(" &lt;at&gt; ")}
<w:hyperlink r:id="link">${run("sea")}</w:hyperlink>`),
  item("salt", 0),
  item("fine", 1),
  item("snow", 0),
  `<w:tbl><w:tblGrid><w:gridCol w:w="2000"/><w:gridCol w:w="2000"/></w:tblGrid>
<w:tr>${cell("wide", '<w:gridSpan w:val="2"/>')}</w:tr>
<w:tr>${cell("tall", '<w:vMerge w:val="restart"/>')}${cell("up")}</w:tr>
<w:tr>${cell("", "<w:vMerge/>")}${cell("down")}</w:tr></w:tbl>`,
  heading("Two"),
  paragraph(run("שלום", "<w:rtl/>"), "<w:bidi/>"),
  paragraph(`<w:r><w:drawing><wp:inline><wp:extent ${size}/><wp:docPr id="1" name="p"/><a:graphic>
<a:graphicData uri="${schemas}/drawingml/2006/picture"><pic:pic><pic:blipFill><a:blip r:embed="picture"/></pic:blipFill>
<pic:spPr><a:xfrm><a:ext ${size}/></a:xfrm></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`),
].join("");

/** `files` are added to the document's folder, with a relationship for each. */
export function makeDocx(body = seaBody, files: Record<string, Uint8Array> = {}): Uint8Array {
  const relations = (...all: [id: string, type: string, target: string][]) =>
    `<Relationships xmlns="${schemas}/package/2006/relationships">${all
      .map(([id, type, target]) => {
        const whole = type.includes("/") ? type : `${relationTypes}/${type}`;
        return `<Relationship Id="${id}" Type="${whole}" Target="${target}"${type === "hyperlink" ? ' TargetMode="External"' : ""}/>`;
      })
      .join("")}</Relationships>`;
  const texts = {
    "[Content_Types].xml": `<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="png" ContentType="image/png"/>
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml"
ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    "_rels/.rels": relations(
      ["main", "officeDocument", "word/document.xml"],
      ["core", `${schemas}/package/2006/relationships/metadata/core-properties`, "docProps/core.xml"],
    ),
    "docProps/core.xml": `<cp:coreProperties xmlns:cp="${schemas}/package/2006/metadata/core-properties"
xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>Sält &amp; Snow</dc:title><dc:creator>Ann Lee</dc:creator></cp:coreProperties>`,
    "word/document.xml": `<w:document ${names}><w:body>${body}</w:body></w:document>`,
    "word/_rels/document.xml.rels": relations(
      ["link", "hyperlink", "https://sea.example/"],
      ["picture", "image", "media/grey.png"],
      ...["styles", "numbering", "footnotes"].map((name): [string, string, string] => [
        name,
        name,
        `${name}.xml`,
      ]),
      ...Object.keys(files).map((name): [string, string, string] => [name, "file", name]),
    ),
    "word/styles.xml": `<w:styles ${names}><w:style w:type="paragraph" w:styleId="H"><w:name w:val="heading 1"/></w:style>
<w:style w:type="paragraph" w:styleId="Chapter"><w:name w:val="Chapter"/><w:basedOn w:val="H"/></w:style></w:styles>`,
    "word/numbering.xml": `<w:numbering ${names}><w:abstractNum w:abstractNumId="0">${level(0, 4, "upperRoman", "%1.")}
${level(1, 1, "lowerLetter", "%1.%2)")}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    "word/footnotes.xml": `<w:footnotes ${names}><w:footnote w:id="2">${paragraph(run("At dawn."))}</w:footnote></w:footnotes>`,
  };
  return zipSync({
    ...Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, strToU8(text)])),
    ...Object.fromEntries(Object.entries(files).map(([name, bytes]) => [`word/${name}`, bytes])),
    "word/media/grey.png": makePng(8, 4),
  });
}

/** Its picture is a metafile with a rectangle, which the engine has to draw. */
export function makeRtf(): Uint8Array {
  const metafile =
    "0100090000031d00000000000700000000000500 00000b0200000000 050000000c0264 00c800 070000001b045a00be000a000a00 030000000000";
  const row = (cells: string, ...texts: string[]) =>
    `\\trowd${cells}\\pard\\intbl ${texts.join("\\cell ")}\\cell\\row`;
  return strToU8(String.raw`{\rtf1\ansi\ansicpg1252\deff0{\fonttbl{\f0\fcharset0 Times;}{\f1\fcharset177 David;}}
{\stylesheet{\s1 heading 1;}}{\info{\title S\'e4lt & Snow}{\author Ann Lee}}
{\*\listtable{\list{\listlevel\levelnfc1\levelstartat4{\leveltext\'02\'00.;}}
{\listlevel\levelnfc4\levelstartat1{\leveltext\'04\'00.\'01);}}\listid7}}{\*\listoverridetable{\listoverride\listid7\ls1}}
\pard\s1 One\par\pard It {\b be}{\b\u103?an}{\super\chftn{\footnote\pard\chftn At dawn.}}{\deleted never}{\v secret}{\*\unknown junk} <at> 
{\field{\*\fldinst HYPERLINK "https://sea.example/"}{\fldrslt sea}}\par
\ls1 salt\par\ilvl1 fine\par{\listtext V.\tab}\ilvl0 snow\par
${row("\\cellx4000", "wide")}${row("\\clvmgf\\cellx2000\\cellx4000", "tall", "up")}${row("\\clvmrg\\cellx2000\\cellx4000", "", "down")}
\pard\s1 Two\par\pard\rtlpar{\f1\'f9\'ec\'e5\'ed}\par\pard{\pict\wmetafile8\picwgoal600\pichgoal300 ${metafile}}}`);
}
