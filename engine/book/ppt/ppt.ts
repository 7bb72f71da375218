// PPT, from PowerPoint 97 on: a stream of records to which every save appends the changes.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { OpenBook } from "../book";
import { isOutside } from "../links";
import { type ArtRecord, findRecords, pictureOf, recordsIn } from "../office/officeArt";
import { compoundMetadata } from "../office/properties";
import { cached } from "../paged/cached";
import { soundSize } from "../paged/pagedBook";
import { pageHref } from "../pageList";
import { type Presentation, type Slide, slideBook } from "../slides/slideBook";
import { firstVariant, levelsIn } from "./formats";
import { readPpt95 } from "./ppt95";
import { dataOf, Fields, first, inner, longAt, type Maybe, nameIn, pixels, shortAt, types } from "./records";
import type { Setting } from "./setting";
import { backgroundOf, itemsOn } from "./shapes";
import { lettersIn, rgb } from "./text";

const encryptedMark = 0xf3d1c4df;
/**
 * Bits in a slide's facts. A set bit means that the slide takes this from its master.
 */
const follows = { shapes: 1, scheme: 2, background: 4 };
const textKinds = { title: 0, body: 1, centredTitle: 6 };
/** The bit that enables each footer placeholder of a master: date, slide number and footer. */
const footerBits: Record<number, number> = { 7: 1, 8: 8, 9: 0x20 };

export const openPpt: OpenBook = async ({ compound }) => {
  // A file for both PowerPoint 95 and 97 has the newer version in a folder.
  const read = (name: string) =>
    compound?.read(`PP97_DUALSTORAGE/${name}`) ?? compound?.read(name) ?? undefined;
  // A missing main stream is an error in any case; `PP40` only decides which one is reported.
  const stream = read("PowerPoint Document");
  if (!compound || !stream) {
    throw new BookError(compound?.read("PP40") ? engineErrorTexts.unsupported : engineErrorTexts.damaged);
  }
  // Reading advances the position, so order counts: the first value is compared with the
  // encryption mark, and the next one is passed to `readPpt` as the offset of the last save.
  const user = new Fields(read("Current User") ?? new Uint8Array(), 12);
  if (user.long() >>> 0 === encryptedMark || read("EncryptedSummary"))
    throw new BookError(engineErrorTexts.protected);
  const metadata = compoundMetadata(compound);
  const isOld = new Fields(stream).long() === 3;
  return slideBook({
    metadata,
    ...(isOld ? readPpt95(stream) : readPpt(stream, user.long(), read("Pictures"))),
  });
};

/**
 * Offsets are read as signed numbers. Without the shift, a negative one would make `subarray`
 * count from the end; with it, the result is empty.
 */
function recordAt(stream: Uint8Array, offset: number): Maybe {
  const [record] = recordsIn(stream.subarray(offset >>> 0));
  return record;
}

/** The latest version of each object by its ID. The first one is the document itself. */
function objectsIn(stream: Uint8Array, lastEdit: number): Map<number, Maybe> {
  const objects = new Map<number, Maybe>();
  const edits = new Map<number, Maybe>();
  // Follows the saves from the newest to the oldest, each of which has the offset of the one
  // before it at byte 8. An offset that was already visited ends the loop, so a circular chain
  // can't hang it.
  for (
    let at = lastEdit;
    recordAt(stream, at)?.type === types.userEdit && !edits.has(at);
    at = longAt(edits.get(at), 8)
  )
    edits.set(at, recordAt(stream, at));
  // If the chain of saves is broken, their order in the stream is used.
  const inStream = [...recordsIn(stream)].filter(({ type }) => type === types.userEdit).reverse();
  const [last] = [...edits.values(), ...inStream];
  // Offsets of the object lists, newest first. Saves found by the scan come after those of the
  // chain, so they only add objects that the chain lacks.
  for (const offset of new Set([...edits.values(), ...inStream].map((edit) => longAt(edit, 12)))) {
    for (const list = new Fields(dataOf(recordAt(stream, offset))); !list.isAtEnd; ) {
      // The lower 20 bits are the first ID, the upper 12 the number of offsets that follow.
      // 0x00300005 is thus followed by the offsets of objects 5, 6 and 7.
      const head = list.long();
      for (let i = 0; i < head >>> 20 && !list.isAtEnd; i++) {
        const [number, at] = [(head & 0xfffff) + i, list.long()];
        // The first entry for an ID is the newest one and must not be overwritten by older saves.
        if (!objects.has(number)) objects.set(number, recordAt(stream, at));
      }
    }
  }
  return objects.set(1, objects.get(longAt(last, 16)));
}

interface Page {
  /**
   * The ID by which links, numberings and slides refer to this page. It is not the number under
   * which its record is found in `objects`.
   */
  id: number;
  record: Maybe;
  /** The records of each of its texts in the outline. */
  outline: ArtRecord[][];
}

/**
 * The list is flat: a slide entry begins a page, a text header begins a text, and other records
 * belong to the text before them. Entry, header, A, header, B gives one page with the texts
 * [header, A] and [header, B].
 */
function pagesIn(list: Maybe, objects: Map<number, Maybe>): Page[] {
  const pages: Page[] = [];
  for (const record of inner(list)) {
    const outline = pages.at(-1)?.outline;
    if (record.type === types.slideEntry)
      pages.push({ id: longAt(record, 12), record: objects.get(longAt(record)), outline: [] });
    else if (record.type === types.textHeader) outline?.push([record]);
    else outline?.at(-1)?.push(record);
  }
  // Entries without a usable record are dropped here, so slide indexes count only the pages that
  // are left.
  return pages.filter(({ record }) => record?.type === types.slide || record?.type === types.master);
}

function readPpt(
  stream: Uint8Array,
  lastEdit: number,
  pictures?: Uint8Array,
): Omit<Presentation, "metadata"> {
  const objects = objectsIn(stream, lastEdit);
  const document = objects.get(1);
  const facts = first(document, types.documentFacts);
  const environment = first(document, types.environment);
  const all = (parent: Maybe, type: number) => [...findRecords(dataOf(parent), type)];
  const [slides = [], masters = []] = [0, 1].map((list) =>
    pagesIn(first(document, types.slideList, list), objects),
  );
  const fonts = all(environment, types.font).map(({ data }) => nameIn(data.subarray(0, 64)));
  const store = inner(all(document, types.pictureStore)[0]);
  const links = new Map(
    all(document, types.link).map((link) => [longAt(first(link, types.linkNumber)), link]),
  );
  // This changes the outlines in `slides`, so it must be done before any slide is built.
  addNumberings(
    all(document, types.laterData).flatMap((later) => all(later, types.laterOutline)),
    slides,
  );

  // An outside address comes first, then a relative jump, then the slide whose ID begins the third
  // string: "258,3,Intro" means ID 258. In a jump, byte 10 selects next, previous, first or last
  // slide as 1 to 4. A target out of range, such as the one after the last slide, gives no link.
  function hrefOf(action: Maybe, from: number): string | undefined {
    const link = links.get(longAt(action, 4));
    const [target = "", place = ""] = [1, 3].map((instance) =>
      nameIn(first(link, types.string, instance)?.data),
    );
    if (isOutside(target)) return target;
    const jump =
      action?.data[8] === 3
        ? [undefined, from + 1, from - 1, 0, slides.length - 1][action.data[10] ?? 0]
        : undefined;
    const index = jump ?? slides.findIndex(({ id }) => id === Number.parseInt(place, 10));
    return slides[index] && pageHref(index);
  }

  async function slide(index: number): Promise<Slide> {
    const { record: own, outline = [] } = slides[index] ?? {};
    // The slide, its title master if there is one, and the main master.
    const pages = [own];
    // Ends at a main master, which is not of the slide type. The limit of four pages also ends a
    // chain of slides that refer to each other.
    while (pages.length < 4 && pages.at(-1)?.type === types.slide) {
      const id = longAt(first(pages.at(-1), types.slideFacts), 12);
      pages.push((masters.find((master) => master.id === id) ?? masters[0])?.record);
    }
    const takes = (page: Maybe, bit: number) =>
      page?.type === types.slide && shortAt(first(page, types.slideFacts), 20) & bit;
    // The nearest page that doesn't defer to its master. A main master never defers, so the search
    // ends there at the latest.
    const ownerOf = (bit: number) => pages.find((page) => !takes(page, bit));
    const scheme = first(ownerOf(follows.scheme), types.colorScheme, 1) ?? first(own, types.colorScheme);
    // The last page is the main master. Its formats take precedence over those of the document's
    // environment.
    const levels = cached((kind: number) =>
      levelsIn(
        first(pages.at(-1), types.masterFormats, kind) ?? first(environment, types.masterFormats, kind),
      ),
    );
    const footers = first(own, types.footers) ?? first(document, types.footers, 3);
    const footer = (instance: number) => nameIn(first(footers, types.string, instance)?.data);
    const footerFlags = shortAt(first(footers, types.footerFacts), 2);
    const today = new Date().toLocaleDateString();
    const setting: Setting = {
      scheme: Array.from({ length: dataOf(scheme).length >> 2 }, (_, i) => rgb(longAt(scheme, 4 * i))),
      fonts,
      outline,
      // The most specific format comes first: for a centred title at level 1, its own levels 1 and
      // 0, then levels 1 and 0 of the plain title.
      formatsFor: (kind, level) => {
        const base =
          kind < firstVariant ? kind : kind === textKinds.centredTitle ? textKinds.title : textKinds.body;
        return [kind, base].flatMap((each) =>
          levels(each)
            .slice(0, level + 1)
            .reverse(),
        );
      },
      fields: new Map([
        [types.slideNumberField, String(index + shortAt(facts, 32))],
        [types.dateField, today],
        [types.footerDateField, footerFlags & 2 ? today : footer(0)],
        [types.headerField, footer(1)],
        [types.footerField, footer(2)],
      ]),
      hrefOf: (action) => action && hrefOf(action, index),
    };
    // Set only now because finding the background needs the setting itself, but before `itemsOn`
    // is given the same setting.
    setting.background = backgroundOf(ownerOf(follows.background), setting);
    // A footer placeholder of the master is left out if the slide has one of the same kind.
    const ownKinds = all(own, types.placeholder).map(({ data }) => data[4]);
    const showsFooter = (kind: number) =>
      Boolean(footerFlags & (footerBits[kind] ?? 0)) && !ownKinds.includes(kind);
    // Only the shapes of the nearest master are drawn. They come first in the list, behind the
    // slide's own.
    const behind = takes(own, follows.shapes)
      ? itemsOn({ page: pages[1], shows: showsFooter, masters: pages.slice(2) }, setting)
      : [];
    const items = itemsOn({ page: own, shows: () => true, masters: pages.slice(1) }, setting);
    return { background: setting.background, items: [...behind, ...items] };
  }

  const isTitle = (records: ArtRecord[]) =>
    records.some(
      (record) =>
        record.type === types.textHeader &&
        [textKinds.title, textKinds.centredTitle].includes(longAt(record)),
    );
  // A title is looked for in the outline first, then in the text boxes on the slide.
  return {
    size: soundSize(pixels(longAt(facts)), pixels(longAt(facts, 4))),
    titles: slides.map(({ record, outline }) =>
      lettersIn([...outline, ...all(record, types.textBox).map((box) => inner(box))].find(isTitle) ?? []),
    ),
    slide,
    picture: async (source) => {
      // Picture numbers start at 1. Zero or text that is no number finds no entry and gives null.
      const entry = store[Number(source) - 1];
      return entry ? pictureOf(entry, pictures) : null;
    },
  };
}

/** The numbering of a text in the outline is stored separately, after a record with the IDs of slide and text. */
function addNumberings(lists: ArtRecord[], slides: Page[]): void {
  // The lists are joined into one so that each numbering can look at the record before it: that
  // one's first value is the slide's ID, and its instance is the index of the text. The numbering
  // is added to that text's records, or skipped if there is no such slide or text.
  const records = lists.flatMap((list) => inner(list));
  for (const [i, record] of records.entries()) {
    const head = records[i - 1];
    if (head && record.type === types.numbering)
      slides.find(({ id }) => id === longAt(head))?.outline[head.instance]?.push(record);
  }
}
