// Creates small books of three pages in the zipped fixed-layout formats. All have the same text, and the first page has
// a blue field right of the centre and a link to the last page in the lower left corner. `files/sea.djvu` is the same
// book scanned, and `files/sea.ppt.gz` is the presentation, saved by an office suite in the old format.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync, strToU8, zipSync } from "fflate";
import { makePng } from "./makePng";

/**
 * `row("a")` is `a0 a1 a2` and so on to `a9`.
 */
const row = (letter: string) => Array.from({ length: 10 }, (_, i) => letter + i).join(" ");
/**
 * The makers below share these pages. A page's index also becomes part of its file name and of the
 * ids that links and outlines lead to.
 */
const pages = [
  { label: "One", lines: ["First", row("a")] },
  { label: "Two", lines: ["Second", row("b")] },
  { label: "Three", lines: ["The end"] },
];
/**
 * Joins the parts with nothing between them; a bare array in a template string would put commas
 * there.
 */
const each = (write: (page: (typeof pages)[number], index: number) => string) => pages.map(write).join("");

type Files = Record<string, string | Uint8Array>;

const zip = (files: Files) =>
  zipSync(
    Object.fromEntries(
      Object.entries(files).map(([name, content]) => [
        name,
        typeof content === "string" ? strToU8(content) : content,
      ]),
    ),
  );

const office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const packaging = "http://schemas.openxmlformats.org/package/2006";

/**
 * Ids follow from the order of the arguments, starting at `r0`. Markup elsewhere refers to them by
 * number, so inserting a target before others changes what those references mean.
 */
function relations(...targets: [type: string, target: string][]): string {
  const all = targets.map(([type, target], i) => {
    // The core properties have their type in the packaging namespace, unlike the other relations.
    const home = type === "core-properties" ? `${packaging}/relationships/metadata` : office;
    return `<Relationship Id="r${i}" Type="${home}/${type}" Target="${target}"/>`;
  });
  return `<Relationships xmlns="${packaging}/relationships">${all.join("")}</Relationships>`;
}

/**
 * The title has a letter outside ASCII and an escaped ampersand, so it only comes out as `Sält &
 * Snow` if both encoding and entities are handled. The XPS and PPTX books share it.
 */
const core = `<coreProperties xmlns="${packaging}/metadata/core-properties" xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>Sält &amp; Snow</dc:title><dc:creator>Ann Lee</dc:creator></coreProperties>`;

/** A subset font as in real files, without a character map. Its glyph 1 is a solid square. */
function makeFont(): Uint8Array {
  const zeros = (count: number) => Array<number>(count).fill(0);
  // Each table is a list of 16-bit words. The glyph has one contour with the points (0,0),
  // (1000,0), (1000,1000) and (0,1000), stored as steps from point to point. It takes 18 words,
  // and `loca` holds halved byte offsets: 0 to 0 for the empty glyph 0, then 0 to 18 for glyph 1.
  // An em is 1000 units, so the square fills it. The names are in alphabetical order, as the
  // font's directory needs.
  const tables: Record<string, number[]> = {
    glyf: [1, 0, 0, 1000, 1000, 3, 0, 0x0101, 0x0101, 0, 1000, 0, -1000, 0, 0, 1000, 0, 0],
    head: [1, ...zeros(8), 1000, ...zeros(18)],
    hhea: [1, ...zeros(16), 2],
    hmtx: [1000, 0, 1000, 0],
    loca: [0, 0, 18, 0],
    maxp: [1, 0, 2, ...zeros(13)],
  };
  const words = [1, 0, 6, 0, 0, 0];
  // The tables start after a head of 12 bytes and six directory entries of 16 bytes, at 108. The 6
  // here and in `words` must match the number of tables.
  let at = 12 + 16 * 6;
  for (const [name, table] of Object.entries(tables)) {
    const tag = Buffer.from(name);
    // An entry has the tag, a checksum left at zero, the offset and the length in bytes. The upper
    // half of the last two is a fixed 0, so the font must stay below 65536 bytes.
    words.push(tag.readUInt16BE(0), tag.readUInt16BE(2), 0, 0, 0, at, 0, 2 * table.length);
    at += 2 * table.length;
  }
  // The array keeps the low eight bits of each number, which also writes negative words correctly:
  // -1000 becomes 0xFC 0x18.
  return Uint8Array.from([...words, ...Object.values(tables).flat()].flatMap((word) => [word >> 8, word]));
}

/**
 * The blue field is a glyph of an obfuscated font. In the OpenXPS file, the first page is split
 * into pieces, as by a printer driver.
 */
export function makeXps({ isOpen = false, more = "" } = {}): Uint8Array {
  const xmlns = `xmlns="${isOpen ? "http://schemas.openxps.org/oxps/v1.0" : "http://schemas.microsoft.com/xps/2005/06"}"`;
  // The name is also the key: the first 32 bytes of the font are combined with its 16 bytes in
  // reverse order, twice. Byte 0 is combined with 0xff and byte 15 with 0x00. Another name would
  // need another formula where the font is stored below.
  const font = "00112233-4455-6677-8899-aabbccddeeff.odttf";
  const glyphs = (rest: string) => `<Glyphs FontUri="../${font}" ${rest}/>`;
  // The square glyph stands on the baseline at 600 with a size of 240, so it covers 300 to 540
  // across and 360 to 600 down. The canvas doubles the path of 50 by 30 and moves it, which puts
  // the link at 40, 700 with a size of 100 by 60.
  const first = `${glyphs('Fill="{StaticResource blue}" FontRenderingEmSize="240" OriginX="300" OriginY="600" Indices="1"')}
    <Canvas RenderTransform="2,0,0,2,40,700"><Path FixedPage.NavigateUri="../doc.fdoc#to2" Data="F1 M 0,0 h 50 v 30 h -50 z">
    <Path.Fill><ImageBrush ImageSource="/grey.png" Viewbox="0,0,20,20" Viewport="0,0,50,30"/></Path.Fill></Path></Canvas>${more}`;
  const files: Files = {};
  for (const [i, { lines }] of pages.entries()) {
    // The font has no character map, so the letters can only be read from `UnicodeString`.
    const texts = lines.map((line, n) =>
      glyphs(
        `Fill="#000000" FontRenderingEmSize="24" OriginX="40" OriginY="${60 + 70 * n}" UnicodeString="${line}"`,
      ),
    );
    const page = `<FixedPage ${xmlns} xmlns:x="urn:key" Width="600" Height="800"><FixedPage.Resources><ResourceDictionary>
      <SolidColorBrush x:Key="blue" Color="#FF2060C0"/></ResourceDictionary></FixedPage.Resources>${texts.join("")}${i ? "" : first}</FixedPage>`;
    // The last piece is stored before the first, so a reader has to order pieces by the number in
    // their names and not by their place in the archive. Neither piece is well-formed XML alone.
    if (i || !isOpen) files[`pages/${i}.fpage`] = page;
    else
      Object.assign(files, {
        "pages/0.fpage/[1].last.piece": page.slice(99),
        "pages/0.fpage/[0].piece": page.slice(0, 99),
      });
  }
  return zip({
    ...files,
    "_rels/.rels": relations(["fixedrepresentation", "/all.fdseq"], ["core-properties", "/about.xml"]),
    "about.xml": core,
    "all.fdseq": `<FixedDocumentSequence ${xmlns}><DocumentReference Source="doc.fdoc"/></FixedDocumentSequence>`,
    "doc.fdoc": `<FixedDocument ${xmlns}>${each((_, i) => `<PageContent Source="pages/${i}.fpage"><PageContent.LinkTargets><LinkTarget Name="to${i}"/></PageContent.LinkTargets></PageContent>`)}</FixedDocument>`,
    "_rels/doc.fdoc.rels": relations(["documentstructure", "doc.struct"]),
    "doc.struct": `<DocumentStructure ${xmlns}>${each(({ label }, i) => `<OutlineEntry Description="${label}" OutlineTarget="doc.fdoc#to${i}"/>`)}</DocumentStructure>`,
    [font]: makeFont().map((byte, i) => (i < 32 ? byte ^ (0x11 * (15 - (i % 16))) : byte)),
    "grey.png": makePng(20, 20),
  });
}

/** A square of sixteen pixels whose left half is black. */
const jbig2 = Buffer.from(
  "l0pCMg0KGgoBAAAAAQAAAAAwAAEAAAATAAAAEAAAABAAAAAAAAAAAAAAAAAAAAEmAAEAAAAdAAAAEAAAABAAAAAAAAAAAAABJqL///////4AIAIAAAACMQABAAAAAAAAAAMzAAEAAAAA",
  "base64",
);

/** The blue field is a glyph on a template, and the link is a JBIG2 picture. */
export function makeOfd({ more = "", files = {} }: { more?: string; files?: Files } = {}): Uint8Array {
  const xml = (name: string, content: string, rest = "") =>
    `<${name} xmlns="http://www.ofdspec.org/2016" ${rest}>${content}</${name}>`;
  const layer = (content: string) => `<Content><Layer>${content}</Layer></Content>`;
  // Page ids are 10, 11 and 12: a 1 before the index, which keeps them apart from the ids 1 to 6
  // of the resources and the template.
  const goTo = (page: number) => `<Actions><Action><Goto><Dest PageID="1${page}"/></Goto></Action></Actions>`;
  // The page is 150 by 200 here, a quarter of the 600 by 800 used elsewhere, so this box is the
  // same area as 40, 700, 100, 60 there. The matrix stretches the unit square of a picture to the
  // box.
  const link = `<ImageObject ResourceID="3" Boundary="10 175 25 15" CTM="25 0 0 15 0 0">${goTo(2)}</ImageObject>`;
  const contents = pages.map(({ lines }, i) => {
    // `g 40 3.5` repeats a step of 3.5 forty times, enough for the longest line, whose 29
    // characters have 28 gaps.
    const texts = lines.map(
      (line, n) =>
        `<TextObject Font="1" Size="6" Boundary="10 ${10 + 18 * n} 130 8"><TextCode X="0" Y="6" DeltaX="g 40 3.5">${line}</TextCode></TextObject>`,
    );
    // A name and its content, as `Object.fromEntries` takes them below. The first page alone has
    // the template, the link and `more`.
    return [
      `Doc/${i}.xml`,
      xml("Page", (i ? "" : '<Template TemplateID="5"/>') + layer(texts.join("") + (i ? "" : link + more))),
    ];
  });
  // `files` comes last, so a caller can replace a part as well as add one. In the template, glyph
  // 1 is drawn in place of a space. Its box 75, 90, 60, 60 is four times smaller than 300, 360,
  // 240, 240, and 32 96 192 is the colour 2060C0 of the other books. Unit 6 contains itself, so
  // following it has no natural end; it is drawn only if `more` or `files` refers to it.
  return zip({
    "OFD.xml": xml(
      "OFD",
      "<DocBody><DocInfo><Title>Sält &amp; Snow</Title><Author>Ann Lee</Author></DocInfo><DocRoot>Doc/Document.xml</DocRoot></DocBody>",
    ),
    "Doc/Document.xml": xml(
      "Document",
      `<CommonData><PageArea><PhysicalBox>0 0 150 200</PhysicalBox></PageArea><PublicRes>Res.xml</PublicRes><TemplatePage ID="5" BaseLoc="back.xml"/></CommonData>
      <Pages>${each((_, i) => `<Page ID="1${i}" BaseLoc="${i}.xml"/>`)}</Pages><Outlines>${each(({ label }, i) => `<OutlineElem Title="${label}">${goTo(i)}</OutlineElem>`)}</Outlines>`,
    ),
    "Doc/Res.xml": xml(
      "Res",
      `<Fonts><Font ID="1" FontName="宋体"/><Font ID="2"><FontFile>f.ttf</FontFile></Font></Fonts><MultiMedias><MultiMedia ID="3"><MediaFile>code.jb2</MediaFile></MultiMedia></MultiMedias>
      <DrawParams><DrawParam ID="4" Relative="4"><FillColor Value="32 96 192"/></DrawParam></DrawParams>
      <CompositeGraphicUnits><CompositeGraphicUnit ID="6"><Content><CompositeObject ResourceID="6"/></Content></CompositeGraphicUnit></CompositeGraphicUnits>`,
      'BaseLoc="Res"',
    ),
    "Doc/back.xml": xml(
      "Page",
      layer(
        '<TextObject Font="2" Size="60" DrawParam="4" Boundary="75 90 60 60"><CGTransform CodePosition="0"><Glyphs>1</Glyphs></CGTransform><TextCode X="0" Y="60"> </TextCode></TextObject>',
      ),
    ),
    "Doc/Res/f.ttf": makeFont(),
    "Doc/Res/code.jb2": jbig2,
    ...Object.fromEntries(contents),
    ...files,
  });
}

const namespaces = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" xmlns:r="${office}"`;

/** In pixels. */
export const place = (...box: number[]) => {
  // The format counts 914400 units to an inch, which makes 9525 for a pixel at 96 to the inch. The
  // slide's 5715000 by 7620000 is thus 600 by 800 pixels.
  const [x, y, width, height] = box.map((length) => length * 9525);
  return `<a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/>`;
};

/**
 * Text and format are inserted as markup, so special characters must come escaped.
 */
export const paragraph = (text: string, format = "") =>
  `<a:p><a:pPr>${format}</a:pPr><a:r><a:t>${text}</a:t></a:r></a:p>`;

/**
 * With an empty `role` there is no placeholder, and the shape needs its own position. A text body
 * must have a paragraph, so an empty one stands in when there is no text.
 */
export function shape(properties: string, text = "", { role = "", link = "", style = "" } = {}): string {
  return `<p:sp><p:nvSpPr><p:cNvPr id="2" name="">${link}</p:cNvPr><p:cNvSpPr/><p:nvPr>${role && `<p:ph ${role}/>`}</p:nvPr></p:nvSpPr>
    <p:spPr>${properties}</p:spPr>${style && `<p:style>${style}</p:style>`}<p:txBody><a:bodyPr/>${text || "<a:p/>"}</p:txBody></p:sp>`;
}

/**
 * The texts inherit their positions from the layout. The blue field is in a group on the
 * master and has a colour of the theme.
 */
export function makePptx({ more = "", chart = "<none/>" } = {}): Uint8Array {
  const page = (name: string, shapes: string, rest = "") =>
    `<p:${name} ${namespaces}><p:cSld><p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapes}</p:spTree></p:cSld>${rest}</p:${name}>`;
  const filled = (color: string, ...box: number[]) =>
    `<a:xfrm>${place(...box)}</a:xfrm><a:prstGeom prst="rect"/><a:solidFill><a:schemeClr val="${color}"/></a:solidFill>`;
  // The group's inner space of 95250 units, or 10 pixels, is stretched to 240, a factor of 24. The
  // shape of 10 by 10 therefore fills the field, but a reader that ignores the group would draw it
  // tiny in the corner.
  const field = `<p:grpSp><p:grpSpPr><a:xfrm>${place(300, 360, 240, 240)}<a:chOff x="0" y="0"/><a:chExt cx="95250" cy="95250"/></a:xfrm></p:grpSpPr>${shape(filled("accent1", 0, 0, 10, 10))}</p:grpSp>`;
  // `tx1` is not a colour of the theme: the master's map leads it to `dk1`, which is black. The
  // jump is named in the action itself, so it needs no relation.
  const link = shape(filled("tx1", 40, 700, 100, 60), "", {
    link: '<a:hlinkClick action="ppaction://hlinkshowjump?jump=lastslide"/>',
  });
  // Slides repeat these roles without a position, and the match of type and index leads to the
  // shape in the layout that has one.
  const [body, title] = [{ role: 'type="body" idx="1"' }, { role: 'type="title"' }];
  const places =
    shape(`<a:xfrm>${place(30, 30, 560, 160)}</a:xfrm>`, "", body) +
    shape(`<a:xfrm>${place(30, 620, 560, 60)}</a:xfrm><a:noFill/>`, "", title);
  const colors = Object.entries({ dk1: "000000", lt1: "FFFFFF", accent1: "2060C0" }).map(
    ([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`,
  );
  // A key is the part's file name in `ppt`, and its value the end of its content type.
  const types = {
    presentation: "presentation.main",
    master: "slideMaster",
    layout: "slideLayout",
    0: "slide",
    1: "slide",
    2: "slide",
  };
  // The presentation finds its master as `r3`, the fourth of its relations, and the master finds
  // its layout as `r1`, the second. Slide ids start at 256, the lowest the format allows.
  const files: Files = {
    "[Content_Types].xml": `<Types xmlns="${packaging}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${Object.entries(
      types,
    )
      .map(
        ([name, type]) =>
          `<Override PartName="/ppt/${name}.xml" ContentType="application/vnd.openxmlformats-officedocument.presentationml.${type}+xml"/>`,
      )
      .join("")}</Types>`,
    "_rels/.rels": relations(
      ["officeDocument", "ppt/presentation.xml"],
      ["core-properties", "docProps/core.xml"],
    ),
    "docProps/core.xml": core,
    "ppt/presentation.xml": `<p:presentation ${namespaces}><p:sldMasterIdLst><p:sldMasterId r:id="r3"/></p:sldMasterIdLst><p:sldIdLst>${each((_, i) => `<p:sldId id="${256 + i}" r:id="r${i}"/>`)}</p:sldIdLst><p:sldSz cx="5715000" cy="7620000"/></p:presentation>`,
    "ppt/_rels/presentation.xml.rels": relations(
      ["slide", "0.xml"],
      ["slide", "1.xml"],
      ["slide", "2.xml"],
      ["slideMaster", "master.xml"],
    ),
    "ppt/master.xml": page(
      "sldMaster",
      field + places,
      '<p:clrMap bg1="lt1" tx1="dk1"/><p:sldLayoutIdLst><p:sldLayoutId r:id="r1"/></p:sldLayoutIdLst>',
    ),
    "ppt/_rels/master.xml.rels": relations(["theme", "theme.xml"], ["slideLayout", "layout.xml"]),
    "ppt/layout.xml": page("sldLayout", places),
    "ppt/_rels/layout.xml.rels": relations(["slideMaster", "master.xml"]),
    "ppt/theme.xml": `<a:theme ${namespaces}><a:themeElements><a:clrScheme>${colors.join("")}</a:clrScheme><a:fmtScheme><a:fillStyleLst><a:solidFill><a:schemeClr val="phClr"/></a:solidFill></a:fillStyleLst></a:fmtScheme></a:themeElements></a:theme>`,
    "ppt/chart.xml": chart,
  };
  for (const [i, { label, lines }] of pages.entries()) {
    // The body comes before the title, which is also their order from top to bottom: 30 and 620
    // pixels.
    const texts =
      shape("", lines.map((line) => paragraph(line)).join(""), body) + shape("", paragraph(label), title);
    files[`ppt/${i}.xml`] = page("sld", texts + (i ? "" : link + more));
    // The chart is `r1` on each slide, so markup in `more` can show the one given as `chart`.
    files[`ppt/_rels/${i}.xml.rels`] = relations(["slideLayout", "layout.xml"], ["chart", "chart.xml"]);
  }
  return zip(files);
}

const kept = (name: string) => readFileSync(join(__dirname, "files", name));

/**
 * Made once, when the module is loaded. Importers share the arrays, so a test that changes bytes
 * should work on a copy.
 */
export const pagedBooks = {
  DJVU: kept("sea.djvu"),
  DJV: kept("sea.djvu"),
  XPS: makeXps(),
  OXPS: makeXps({ isOpen: true }),
  OFD: makeOfd(),
  PPTX: makePptx(),
  PPT: gunzipSync(kept("sea.ppt.gz")),
};
