// Each service at a small server that records what it gets. Every host's requests come here, the host's name first.

import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { DeviceError } from "@/device/deviceError";
import type { HttpRequest } from "@/device/network/http";
import { generateDocSlug } from "@/kit/integrations/notes/yuqueSync";
import { ConfigService } from "@/kit/settings/configService";
import { dig, listAt, textAt } from "@/kit/util/dig";
import { type SmallReply, startSmallServer } from "../../../test/servers/frame";
import { clearSettings, storeSettings } from "../../../test/settings";
import { testBook, testNote } from "../../../test/testRecords";
import { DatabaseService } from "../records/databaseService";
import { setToastDisplay } from "../toast";
import { checkService, exportNote, exportWord, serviceRecords } from "./outsideServices";

vi.mock("@/device/network/http", async (original) => {
  const http = await original<typeof import("@/device/network/http")>();
  const request = async (wanted: HttpRequest) => {
    if (refused && wanted.url.startsWith(refused))
      throw new DeviceError({ code: "unreachable", message: "TLS" });
    return http.request({ ...wanted, url: wanted.url.replace(/^https?:\//, server.url) });
  };
  return { ...http, request };
});

/** What begins the addresses at which nobody answers. */
let refused = "";
const KEY = "k3y-of-the-user";
let answer: (call: string, body: Record<string, unknown>) => SmallReply | undefined;
let got: [call: string, body?: unknown][];
let headers: Record<string, unknown>[];
const server = await startSmallServer((request) => {
  const call = `${request.method} ${request.url.pathname.slice(1)}${request.url.search}`;
  const body = request.body.length > 0 ? JSON.parse(request.body.toString()) : undefined;
  got.push(body ? [call, body] : [call]);
  headers.push(request.headers);
  return answer(call, body) ?? { body: { code: 0 } };
});
const log = vi.spyOn(console, "error").mockImplementation(() => {});
let shown: string[] = [];
setToastDisplay({ show: ({ text }) => shown.push(text), hide: () => {} });
const logged = () => log.mock.calls.flat().join("\n");

const services = {
  Notion: [
    "notion",
    { token: KEY, databaseId: "top" },
    { authorization: `Bearer ${KEY}`, "notion-version": "2022-06-28" },
  ],
  Yuque: ["yuque", { token: KEY, namespace: "ann/books" }, { "x-auth-token": KEY }],
  Readwise: ["readwise", { accessToken: KEY }, { authorization: `Token ${KEY}` }],
  Ima: ["ima", { clientId: "me", apiKey: KEY }, { "ima-openapi-clientid": "me", "ima-openapi-apikey": KEY }],
  SiYuan: ["siyuan", { serverUrl: "http://desk:6806", token: KEY }, { authorization: `Token ${KEY}` }],
  Eudic: ["eudic", { accessToken: KEY, categoryName: " Novels " }, { authorization: `NIS ${KEY}` }],
  Anki: ["anki", { apiKey: KEY, deckName: "Words" }, {}],
  MaiMemo: ["maimemo", { accessToken: KEY, notepadName: "Words" }, { authorization: `Bearer ${KEY}` }],
} as const;
type Service = keyof typeof services;

async function switchOn(...names: Service[]): Promise<void> {
  for (const name of names) {
    storeSettings({ [`isEnable${name}Sync`]: "yes" });
    await serviceRecords.write(`${services[name][0]}SyncConfig`, services[name][1]);
  }
}

const title = "O'Brien: War & Peace";
await DatabaseService.saveRecord(testBook({ key: "1", name: title, author: "Tolstoy" }), "books");
const note = (text = "So it is.") =>
  testNote({
    bookKey: "1",
    chapter: "12. Storm",
    text,
    notes: "Why?",
    date: { year: 2024, month: 3, day: 7 },
  });
const word = (text = "cherry") => ({
  word: text,
  sentence: "A <b> cherry.",
  bookName: title,
  chapter: "One",
  definition: "<p>fruit</p>",
});
const block = "---\n\n### 12. Storm\n\n> So it is.\n\n📝 Why?\n\n*Added on 2024-03-07*\n\n";
const slug = await generateDocSlug(title);
const rich = (type: string, content: string, more = {}) => ({
  object: "block",
  type,
  [type]: { rich_text: [{ type: "text", text: { content }, ...more }] },
});
const filter = { filter: { property: "title", title: { equals: title } } };
const done = (data: unknown) => ({ body: { code: 0, data } });
const pads = "open.maimemo.com/open/api/v1/memo/notepads";
const anki = (action: string, params: unknown) => ({ action, version: 6, params, key: KEY });

beforeEach(() => {
  clearSettings();
  log.mockClear();
  [got, headers, answer] = [[], [], () => undefined];
});
afterAll(() => server.stop());

/** Each call in its order, with what is sent and what the service answers. */
const talks: Record<Service, [call: string, sent: unknown, reply?: SmallReply][]> = {
  Notion: [
    [
      "POST api.notion.com/v1/databases/top/query",
      filter,
      { status: 400, body: { code: "validation_error", message: "top is a page, not a database." } },
    ],
    [
      "GET api.notion.com/v1/blocks/top/children",
      undefined,
      { body: { results: [{ type: "quote" }, { type: "child_database", id: "db" }] } },
    ],
    ["POST api.notion.com/v1/databases/db/query", filter, { body: { results: [] } }],
    [
      "POST api.notion.com/v1/pages",
      { parent: { database_id: "db" }, properties: { title: { title: [{ text: { content: title } }] } } },
      { body: { id: "p" } },
    ],
    [
      "PATCH api.notion.com/v1/blocks/p/children",
      {
        children: [
          { object: "block", type: "divider", divider: {} },
          rich("heading_3", "12. Storm"),
          rich("quote", "So it is."),
          rich("paragraph", "📝 Why?"),
          rich("paragraph", "Added on 2024-03-07", { annotations: { italic: true, color: "gray" } }),
        ],
      },
    ],
  ],
  Yuque: [
    [`GET www.yuque.com/api/v2/repos/ann/books/docs/${slug}`, undefined, { status: 404 }],
    [
      "POST www.yuque.com/api/v2/repos/ann/books/docs",
      { title, slug, body: `# ${title}\n\n`, format: "markdown" },
      done({ id: 5, body: "kept" }),
    ],
    [
      "PUT www.yuque.com/api/v2/repos/ann/books/docs/5",
      { body: `kept\n${block}`, format: "markdown", _force_asl: 1 },
    ],
  ],
  Readwise: [
    [
      "POST readwise.io/api/v2/highlights/",
      {
        highlights: [
          {
            text: "So it is.",
            title,
            author: "Tolstoy",
            source_type: "veldo-reader",
            category: "books",
            highlighted_at: "2024-03-07T00:00:00Z",
            note: "Why?",
            location_type: "order",
            location: 12,
          },
        ],
      },
    ],
  ],
  Ima: [
    [
      "POST ima.qq.com/openapi/note/v1/search_note",
      { search_type: 0, query_info: { title }, start: 0, end: 20 },
      done({
        search_note_infos: ["Dune", "《War & Peace》"].map((name) => ({
          note_book_info: { title: name, note_id: name },
        })),
      }),
    ],
    [
      "POST ima.qq.com/openapi/note/v1/append_doc",
      {
        note_id: "《War & Peace》",
        content_format: 1,
        content: "\n---\n\n### 12. Storm\n\n> So it is.\n\n**Note:** Why?\n\n*2024-03-07*\n",
      },
    ],
  ],
  SiYuan: [
    ["POST desk:6806/api/notebook/lsNotebooks", {}, done({ notebooks: [{ id: "x", name: "Other" }] })],
    ["POST desk:6806/api/notebook/createNotebook", { name: "Veldo Reader" }, done({ notebook: { id: "n" } })],
    [
      "POST desk:6806/api/query/sql",
      { stmt: expect.stringContaining("hpath = '/O''Brien_ War & Peace' LIMIT 1") },
      done([]),
    ],
    [
      "POST desk:6806/api/filetree/createDocWithMd",
      { notebook: "n", path: "/O'Brien_ War & Peace", markdown: "**Author:** Tolstoy\n" },
      done("d"),
    ],
    ["POST desk:6806/api/block/appendBlock", { data: block, dataType: "markdown", parentID: "d" }],
  ],
  Eudic: [
    [
      "GET api.frdic.com/api/open/v1/studylist/category?language=en",
      undefined,
      done([{ id: "9", name: "Novels" }]),
    ],
    [
      "POST api.frdic.com/api/open/v1/studylist/word",
      { language: "en", word: "cherry", context_line: "A <b> cherry.", category_ids: ["9"] },
    ],
  ],
  Anki: [
    ["POST 127.0.0.1:8765", anki("modelNames", {}), { body: { result: ["Basic"] } }],
    ["POST 127.0.0.1:8765", anki("createModel", expect.objectContaining({ modelName: "Veldo Reader Word" }))],
    [
      "POST 127.0.0.1:8765",
      anki("addNote", {
        note: {
          deckName: "Words",
          modelName: "Veldo Reader Word",
          fields: {
            Word: "cherry",
            Sentence: "A &lt;b> cherry.",
            Book: "O'Brien: War &amp; Peace",
            Chapter: "One",
            Definition: "<p>fruit</p>",
          },
          options: { allowDuplicate: false },
          tags: [],
        },
      }),
    ],
  ],
  MaiMemo: [
    [
      `GET ${pads}`,
      undefined,
      done({
        notepads: [
          { id: "old", title: "Words", status: "DELETED" },
          { id: "w", title: "Words", status: "PUBLISHED" },
        ],
      }),
    ],
    [
      `GET ${pads}/w`,
      undefined,
      done({ notepad: { content: "apple\n banana \n\n", brief: "From novels", tags: ["考研"] } }),
    ],
    [
      `POST ${pads}/w`,
      {
        id: "w",
        notepad: {
          status: "PUBLISHED",
          content: "apple\nbanana\ncherry",
          title: "Words",
          brief: "From novels",
          tags: ["考研"],
        },
      },
    ],
  ],
};
const names = Object.keys(talks) as Service[];
const exportBoth = () => Promise.all([exportNote(note()), exportWord(word())]);

it.each(names)("%s gets what it expects, and its key stays out of the settings", async (name) => {
  await switchOn(name);
  answer = () => talks[name][got.length - 1]?.[2];
  await exportBoth();
  expect(got).toEqual(talks[name].map(([call, sent]) => (sent ? [call, sent] : [call])));
  for (const sent of headers) expect(sent).toMatchObject(services[name][2]);
  expect(logged()).not.toMatch(/fail|false/i);
  expect(ConfigService.getItem("thirdpartyToken")).not.toContain(KEY);
});

const refusals = {
  "refuses the key": { status: 401, body: { message: `${KEY} is wrong` } },
  "sends an error page": { status: 502, body: "<html>" },
};

it.each(names.flatMap((name) => [...Object.keys(refusals), "breaks off"].map((how) => [name, how] as const)))(
  "logs without the key that %s %s",
  async (name, how) => {
    await switchOn(name);
    answer = () => Object.entries(refusals).find(([told]) => told === how)?.[1];
    server.fault = () => (how === "breaks off" ? "lose" : undefined);
    await exportBoth().finally(() => (server.fault = () => undefined));
    expect(logged()).toMatch(new RegExp(`^\\[${name}\\] .*(fail|error)`, "im"));
    expect(logged()).not.toContain(KEY);
  },
);

it("tells once that a service takes nothing, and again after it did", async () => {
  await switchOn("Readwise", "Eudic");
  await exportBoth();
  shown = [];
  answer = () => ({ status: 401 });
  for (const _ of [1, 2]) await exportBoth();
  expect(shown.sort()).toEqual([expect.stringContaining("Eudic"), expect.stringContaining("Readwise")]);
  answer = () => undefined;
  await exportBoth();
  answer = () => ({ status: 401 });
  await exportNote(note());
  expect(shown).toHaveLength(3);
});

const recordOf = (name: Service) => [`${services[name][0]}SyncConfig`, services[name][1]] as const;

it.each(names.filter((name) => name !== "Ima"))(
  "asks %s whether it takes a key, and changes nothing there",
  async (name) => {
    answer = () => ({ body: { code: 0, result: ["Words"] } });
    expect(await checkService(...recordOf(name))).toEqual(services[name][1]);
    expect(got.map(([call]) => call)).toEqual([expect.stringMatching(/^GET |query$|lsNotebooks$|8765$/)]);
    answer = () => ({ status: 401 });
    await expect(checkService(...recordOf(name))).rejects.toMatchObject({ status: 401 });
  },
);

const id = "a8aec43384f447ed84390e8e42c2e089";

it.each([
  [
    "Notion",
    "databaseId",
    `https://www.notion.so/ann/Books-${id}?v=${"b".repeat(32)}`,
    `databases/${id}/query`,
  ],
  ["Yuque", "namespace", "https://www.yuque.com/ann/books?view=1", "repos/ann/books/docs"],
  ["Anki", "host", "http://192.168.1.5:8766/", "192.168.1.5:8766"],
  ["Anki", "host", "desk", "desk:8765"],
  ["SiYuan", "serverUrl", "http://desk:6806/stage/build/desktop/?r=1", "desk:6806/api/notebook/lsNotebooks"],
] as const)("understands what people copy from %s as its %s: %s", async (name, field, typed, asked) => {
  answer = () => ({ body: { code: 0, result: ["Words"] } });
  const [key, record] = recordOf(name);
  await checkService(key, { ...record, [field]: typed });
  expect(got[0]?.[0]).toMatch(new RegExp(`${asked}$`));
});

it("tells that a Notion database is not shared with the integration", async () => {
  answer = () => ({ status: 404, body: { code: "object_not_found", message: "Could not find database" } });
  await expect(checkService(...recordOf("Notion"))).rejects.toThrow("Please share it with your integration");
});

it("finds the user's own server by an address without http", async () => {
  answer = () => ({ body: { code: 0 } });
  const [key, record] = recordOf("SiYuan");
  refused = "https:";
  const typed = (serverUrl: string) =>
    checkService(key, { ...record, serverUrl }).then(({ serverUrl: found }) => found);
  expect(await typed("192.168.1.5:6806/")).toBe("http://192.168.1.5:6806");
  await expect(typed("notes.example.com")).rejects.toThrow("TLS");
  refused = "";
  expect(await typed("notes.example.com/")).toBe("https://notes.example.com");
});

it("lets no service stop another, and names those that failed", async () => {
  await switchOn("Notion", "Readwise", "SiYuan");
  answer = (call) =>
    call.includes("notion")
      ? { status: 500 }
      : call.includes("desk")
        ? { body: { code: -1, msg: "closed" } }
        : undefined;
  await exportNote(note());
  expect(log).toHaveBeenLastCalledWith(
    `[NoteSync] Sync failed for services: Notion, SiYuan | book: "${title}"`,
  );
});

it("loses none of what comes at once where a whole text is written back", async () => {
  await switchOn("Yuque", "MaiMemo");
  const kept = { body: "", content: "" };
  answer = (call, sent) => {
    if (call.startsWith("PUT")) kept.body = String(sent.body);
    if (call === `POST ${pads}/w`) Object.assign(kept, sent.notepad);
    return done({ id: 1, body: kept.body, notepad: { id: "w", content: kept.content } });
  };
  await Promise.all(
    ["one", "two", "three"].flatMap((text) => [exportNote(note(text)), exportWord(word(text))]),
  );
  expect(kept.body.match(/> \w+/g)?.sort()).toEqual(["> one", "> three", "> two"]);
  expect(kept.content).toBe("one\ntwo\nthree");
  expect(got.filter(([call]) => call === `POST ${pads}`)).toHaveLength(1);
});

it("brings words to Anki again once a profile is open, and to another profile", async () => {
  await switchOn("Anki");
  let models: unknown[] | undefined;
  const words: string[] = [];
  const results: Record<string, (params: unknown) => unknown> = {
    modelNames: () => models,
    createModel: (params) => models?.push(textAt(params, "modelName")),
    addNote: (params) => words.push(textAt(params, "note", "fields", "Word")),
  };
  answer = (_, { action, params }) => {
    const isLacking = action === "addNote" && !models?.includes("Veldo Reader Word");
    const error = !models ? "collection is not available" : isLacking && "model was not found: …";
    return {
      body: error ? { result: null, error } : { result: results[String(action)]?.(params), error: null },
    };
  };
  await exportWord(word("apple"));
  for (const text of ["banana", "cherry"]) {
    models = ["Basic"];
    await exportWord(word(text));
  }
  expect(words).toEqual(["banana", "cherry"]);
});

it.each([
  ["is gone", { status: 404 }],
  ["is in the trash", done({ notepad: { content: "apple", status: "DELETED" } })],
])("makes a new notepad when the user's %s", async (_, reply) => {
  await switchOn("MaiMemo");
  await serviceRecords.write("maimemoSyncConfig", { ...services.MaiMemo[1], notepadId: "old" });
  const kept = { id: "new", status: "PUBLISHED", content: "" };
  answer = (call, sent) => {
    if (call === `GET ${pads}/old`) return reply;
    if (call === `GET ${pads}`) return done({ notepads: [] });
    return done({ notepad: Object.assign(kept, sent?.notepad) });
  };
  for (const text of ["banana", "cherry"]) await exportWord(word(text));
  expect(kept.content).toBe("banana\ncherry");
  expect(got.filter(([call]) => call === `POST ${pads}`)).toHaveLength(1);
});

it("leaves a notepad alone that it could not read", async () => {
  await switchOn("MaiMemo");
  answer = (call) =>
    call === `GET ${pads}`
      ? talks.MaiMemo[0]?.[2]
      : { body: { success: false, errors: [{ code: "busy" }], data: null } };
  await exportWord(word());
  expect(got.map(([call]) => call)).toEqual([`GET ${pads}`, `GET ${pads}/w`]);
  expect(logged()).toContain("Failed to fetch notepad content");
});

it("sends Notion a long passage in pieces that it takes", async () => {
  await switchOn("Notion");
  const passage = "So it is 😀. ".repeat(400);
  answer = () => ({ body: { results: [{ id: "p" }] } });
  await exportNote(note(passage));
  const quote = listAt(got.at(-1)?.[1], "children").find((child) => dig(child, "type") === "quote");
  const pieces = listAt(quote, "quote", "rich_text").map((piece) => textAt(piece, "text", "content"));
  expect(pieces.join("")).toBe(passage);
  expect(Math.max(...pieces.map((piece) => piece.length))).toBeLessThanOrEqual(2000);
});

it.each([
  ["War & Peace", "war-peace-a6de06373dff149f"],
  [" DUNE ", "dune-f8a49e1961b8abc5"],
  ["红楼梦", expect.stringMatching(/^book-\w{16}$/)],
  [`${"a".repeat(172)} b`, expect.stringMatching(/^a{172}-\w{16}$/)],
])("names the document of %s", async (name, expected) => {
  expect(await generateDocSlug(name)).toEqual(expected);
});
