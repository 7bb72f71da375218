// Fills every credential field of the app with a marked value, and lets every service fail and quote the request. The
// marks may be found only in the secure store. The fields come from the app's own tables, so new services are covered
// without a change here. A field counts as a credential unless it is listed in `plain`.

import { createHash } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { unzipSync } from "fflate";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { ThirdpartySyncSwitchConfig } from "@/components/settings/thirdparty/thirdpartyTable";
import { documentDirectory, files } from "@/device/storage/files";
import { AiProviderList } from "@/kit/config/aiProviders";
import type { DriveClient } from "@/kit/drives/driveClient";
import { type DriveType, driveKinds } from "@/kit/drives/driveKinds";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { downloadBook, fetchOPDSFeed } from "@/kit/opds/opdsClient";
import { ConfigService } from "@/kit/settings/configService";
import { secretFields } from "@/kit/settings/secretFields";
import { InputConfig, isFormDrive } from "@/kit/sync/inputConfig";
import { listModels, readModel, saveModel } from "@/plugins/answers/aiModels";
import { chatStream } from "@/plugins/answers/chatStream";
import { createBuiltinVoicePluginRecord, getBuiltinPluginCatalog } from "@/plugins/catalogue";
import { getBuiltinTranslation, getVoicePlugin } from "@/plugins/registry";
import { httpClient } from "@/plugins/serviceHttp";
import { handleFetchModels } from "@/plugins/settings/modelList";
import { saveService } from "@/plugins/settings/servicePlugins";
import { encryptToken } from "@/services/account/thirdpartyApi";
import { getUserRequest } from "@/services/account/userApi";
import { reportCrash, startCrashReport } from "@/services/app/crashReport";
import { errorsWritten, installErrorLog } from "@/services/app/errorLog";
import { AppConfig } from "@/services/appConfig";
import { writeBackup } from "@/services/backup/backupToLocal";
import { addCatalog, authOf, loadCatalogs } from "@/services/import/opdsCatalogs";
import { exportNote, exportWord, koreader, serviceRecords } from "@/services/integrations/outsideServices";
import { DatabaseService } from "@/services/records/databaseService";
import { readPlugins, savePlugin, withSecrets } from "@/services/records/pluginRecords";
import { syncLibrary } from "@/services/sync/syncLibrary";
import { TokenService } from "@/services/tokenService";
import { signIn } from "../../test/account/signIn";
import { startTestServer } from "../../test/account/testServer";
import { listen, type SmallReply, type SmallRequest, startSmallServer } from "../../test/servers/frame";
import { clearSettings, storeSettings } from "../../test/settings";
import { testBook, testNote } from "../../test/testRecords";
import { deviceHost } from "../../test/withHost";

/** Fields that are not secret, with a valid value for each. */
const plain: Record<string, string> = {
  accessKeyId: "testid",
  appId: "testid",
  appKey: "testid",
  baseUrl: "https://speech.test/v1",
  bucketName: "books",
  categoryName: "Words",
  databaseId: "top",
  deckName: "Words",
  dir: "VeldoReader",
  email: "ann@mail.test",
  endpoint: "https://service.test",
  forcePathStyle: "1",
  formatType: "text",
  host: "service.test",
  keyType: "free",
  language: "en",
  location: "global",
  model: "small",
  modelId: "small",
  namespace: "ann/books",
  notepadName: "Words",
  port: "80",
  region: "us-east-1",
  regionId: "cn-hangzhou",
  resourceId: "seed",
  secretId: "testid",
  serverUrl: "https://service.test",
  url: "https://service.test",
  username: "ann",
};

/**
 * Only letters and digits, so it survives escaping in URLs, JSON and HTML. A search for it finds
 * each mark, whatever becomes of the characters behind it.
 */
const MARK = "Zq7mark";
const marks: string[] = [];
/** Contains characters that are escaped in URLs, JSON and HTML. */
function newMark(): string {
  // The number makes each mark different, so that a test can tell whether the right one comes
  // back. The first one begins with "Zq7mark0x".
  marks.push(`${MARK}${marks.length}x&"/+ ~`);
  return marks.at(-1) ?? "";
}
/**
 * A field gets its value from `plain` only if it is listed there and is not a password. All others
 * get a mark, so an unknown field is treated as a secret.
 */
const fill = (fields: readonly { key: string; isPassword?: boolean }[]): Record<string, string> =>
  Object.fromEntries(fields.map(({ key, isPassword }) => [key, (!isPassword && plain[key]) || newMark()]));

/** All forms in which a service may quote the marks: plain, in Base64 at any offset, or as a password hash. */
function needles(): string[] {
  // Base64 turns 3 bytes into 4 characters, so the same text looks different depending on whether
  // 0, 1 or 2 bytes of a group come before it.
  const encoded = [0, 1, 2].map((before) => {
    const text = Buffer.from("-".repeat(before) + MARK).toString("base64");
    // Cuts off the characters that depend on the neighbours: 0, 2 or 3 at the front and the last
    // group of 4. Of the 12 characters, 8, 6 or 5 remain to search for.
    return text.slice(before && before + 1, -4);
  });
  // A hash has no recognisable part, so the hash of each whole mark is needed. The tokens are
  // searched for as they are.
  return [MARK, ...encoded, ...marks.map((mark) => createHash("md5").update(mark).digest("hex")), ...tokens];
}
/**
 * Filled by the test of the account. These come from the test server and so cannot carry a mark.
 */
const tokens: string[] = [];

/**
 * Contains the path, the query, the body and the headers, so a key comes back wherever the request
 * carried it.
 */
const quote = ({ method, url, headers, body }: SmallRequest): string =>
  [
    `${method} ${url.pathname}${url.search}`,
    body,
    ...Object.entries(headers).map((pair) => pair.join(": ")),
  ].join("\n");

/** The ways in which the services fail. */
const refusals: Record<string, (request: SmallRequest) => SmallReply> = {
  "with a message": (request) => ({
    status: 401,
    body: { code: 401, message: quote(request) },
    headers: { "www-authenticate": 'Basic realm="books"' },
  }),
  "with a text": (request) => ({
    status: 401,
    body: quote(request),
    headers: { "www-authenticate": 'Basic realm="books"' },
  }),
  "in a good reply": (request) => ({ body: { code: 401, msg: quote(request), error: quote(request) } }),
  "by leading elsewhere": (request) =>
    request.url.searchParams.has("was")
      ? { status: 404, statusText: "Gone", body: quote(request) }
      : { status: 302, headers: { location: `/elsewhere?was=${encodeURIComponent(quote(request))}` } },
};

/**
 * failAll exchanges this before each run. The server looks it up for every request, so one server
 * can fail in all these ways.
 */
let refuse = refusals["with a text"];
const service = await startSmallServer((request) => refuse?.(request) ?? {});
/**
 * Stopped at once, which leaves an address where nobody answers. This gives the failure without
 * any reply.
 */
const nobody = await startSmallServer(() => ({}));
await nobody.stop();
const reports: string[] = [];
const crashes = await startSmallServer(({ body }) => {
  reports.push(String(body));
  return {};
});
/** Asks for the password and echoes it. It is no valid SSH server. */
const fileServer = createServer((socket) => {
  // Speaks just enough FTP: a greeting, the question for the password after USER, and a refusal
  // that quotes any other command, and so the password too.
  socket.write("220 Welcome\r\n");
  socket
    .on("error", () => {})
    .on("data", (data) => {
      const order = String(data).trim();
      // An SSH client introduces itself with its version. It gets an outdated one in return and
      // the connection ends.
      if (order.startsWith("SSH-")) socket.end("SSH-1.0-old\r\n");
      else socket.write(order.startsWith("USER") ? "331 Password?\r\n" : `530 Not allowed: ${order}\r\n`);
    });
});
const filePort = await listen(fileServer as never);
const account = await startTestServer();

/** The server that gets all outgoing requests instead of the real services. */
let target: string | undefined;
const realFetch = globalThis.fetch;
// Calls to "/api/http/" carry the real address as `url` in their data, and only that address is
// changed. Everything else, and every call while `target` is undefined, passes through as it is.
vi.stubGlobal("fetch", (to: string | URL, init: RequestInit = {}) => {
  if (!target || !String(to).includes("/api/http/")) return realFetch(to, init);
  const headers = new Headers(init.headers);
  const led = (text: string) => {
    const data = JSON.parse(text);
    // Replaces the scheme and the host but keeps the path and the query, so the service can quote
    // them. Crash reports keep their address, as they have to arrive while the services fail.
    const url = data.url.startsWith(crashes.url) ? data.url : data.url.replace(/^https?:\/\/[^/?]+/, target);
    return JSON.stringify({ ...data, url });
  };
  // If the data is in this header, the body is something else and is passed on untouched.
  // Otherwise the body is the data.
  const inHead = headers.get("x-veldo-data");
  if (inHead) headers.set("x-veldo-data", encodeURIComponent(led(decodeURIComponent(inHead))));
  return realFetch(to, { ...init, headers, ...(!inHead && { body: led(String(init.body)) }) });
});

/** Logs uncaught errors, as the app's crash report does. */
async function attempt(work: () => Promise<unknown>): Promise<void> {
  try {
    await work();
  } catch (error) {
    // The message of an error may quote the reply, so it is given to both places where errors are
    // kept: the log and the crash report.
    console.error("It failed", error);
    reportCrash(error);
  }
}

/**
 * Runs `work` with each kind of failure and checks everything that was written. Returns whether anything was logged.
 */
async function failAll(work: () => Promise<unknown>): Promise<boolean> {
  // Each kind of refusal gets a full run of `work`. The one that leads elsewhere redirects once
  // and answers 404 as soon as the address contains "was", so it does not go round in circles.
  for (const how of Object.values(refusals)) {
    [refuse, target] = [how, service.url];
    await attempt(work);
  }
  target = nobody.url;
  await attempt(work);
  // What a test does between two calls of failAll must reach the real target again.
  target = undefined;
  // The log must be complete before the files are read.
  await errorsWritten();
  // Compares with an empty list instead of counting, so that a failing test shows the file and the
  // text around the mark.
  expect(marked({ ...keptFiles(), reports: reports.join("\n") })).toEqual([]);
  const log = files.join(documentDirectory, "error.txt");
  const { exists } = await files.info(log);
  // Removed, so that the next call reports only errors of its own. Callers expect true where a
  // request must have failed: without any error, finding no mark would prove nothing.
  await files.remove(log);
  return exists;
}

/** All files and settings outside the secure store, by path. */
function keptFiles(): Record<string, Uint8Array> {
  // Reads the disk directly and not through the app's own functions, so that files the app does
  // not list are searched as well.
  const paths = readdirSync(deviceHost.dataFolder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((path) => !path.startsWith(join(deviceHost.dataFolder, "secure")));
  return Object.fromEntries(
    paths.map((path) => [path.slice(deviceHost.dataFolder.length), readFileSync(path)]),
  );
}

/** Finds the marks, each with the text around it. */
function marked(contents: Record<string, Uint8Array | string>): string[] {
  // Built anew for each search, because marks and tokens are added while the tests run.
  const wanted = needles();
  return Object.entries(contents).flatMap(([name, content]) => {
    // Latin-1 gives one character for each byte, so databases and other binary files can be
    // searched like text.
    const text = Buffer.from(content).toString("latin1");
    return wanted
      .filter((needle) => text.includes(needle))
      .map((needle) => {
        const at = text.indexOf(needle);
        // The start is kept at 0 or above, since slice would count a negative one from the end.
        return `${name}: ${text.slice(Math.max(0, at - 300), at + 60)}`;
      });
  });
}

const book = testBook({ key: "1", name: "War", author: "Tolstoy" });

beforeAll(async () => {
  vi.stubGlobal("addEventListener", () => {});
  // Comes before installErrorLog, since a function assigned later would replace whatever the log
  // has set up there.
  console.error = () => {};
  installErrorLog();
  storeSettings({ latestVersion: AppConfig.version });
  expect(startCrashReport(crashes.url)).toBe(true);
  await signIn(account);
  await DatabaseService.saveRecord(book, "books");
});
afterAll(() => {
  fileServer.close();
  return Promise.all([service.stop(), crashes.stop(), account.stop()]);
});
// Settings such as a service that was switched on must not reach the next test.
afterEach(clearSettings);

it.each(getBuiltinPluginCatalog().map((definition) => [definition.key, definition] as const))(
  "keeps the keys of %s",
  async (key, definition) => {
    // Each field has to be in one of the two tables. A new one that is in neither fails here, with
    // a hint on where to put it.
    const known = [...Object.keys(plain), ...secretFields.plugins];
    expect(
      Object.keys(definition.defaultConfig).filter((field) => !known.includes(field)),
      "Give a field for a key or an address a name from secretFields.ts, and add any other to `plain` above",
    ).toEqual([]);
    // Passed without isPassword, so `plain` alone decides what is a secret here.
    const typed = fill(Object.keys(definition.defaultConfig).map((field) => ({ key: field })));
    // Whether this logs anything is not checked, only that no mark is left behind.
    await failAll(() => saveService(definition, typed, true));
    // A voice holds the config as well, which makes it a second place in the record where a key
    // could remain.
    const voice = { name: "a", gender: "", locale: "en", displayName: "a", plugin: key, config: typed };
    const voices = definition.type === "voice" ? [voice] : [];
    expect(await savePlugin(createBuiltinVoicePluginRecord(definition, typed, voices), true)).toBe(true);
    const record = await DatabaseService.getRecord(key, "plugins");
    const config = await withSecrets(key, record?.config);
    // The keys must come back complete. Without this, a key that was simply lost would pass the
    // test too.
    expect(config).toEqual(typed);
    const hasFailed = await failAll(async () => {
      // A plugin that is not a translation gives undefined here, and one without a voice does so
      // below, so the same lines serve both kinds.
      const told = await getBuiltinTranslation(key)?.translate("Hello", "en", "de", httpClient, config);
      // A returned text may quote the reply just like an error, so it is logged too.
      if (told) console.error(told);
      await getVoicePlugin(key)?.getAudioPath("Hello", 1, config);
    });
    expect(hasFailed).toBe(true);
  },
);

it.each(ThirdpartySyncSwitchConfig.map((row) => [row.authConfigKey, row] as const))(
  "keeps the keys of %s",
  async (key, { mode, authFields }) => {
    storeSettings({ [mode]: "yes" });
    const typed = fill(authFields);
    if (key === "koReaderSyncConfig") {
      await failAll(() => koreader.verifyAndBuildKOReaderSyncConfig(typed));
      // This service keeps a hash instead of the password. Trimming does not change a mark, so the
      // result is one of the hashes that `needles` looks for.
      const passwordHash = createHash("md5")
        .update(typed.password?.trim() ?? "")
        .digest("hex");
      await serviceRecords.write(key, { ...typed, password: undefined, passwordHash });
    } else await serviceRecords.write(key, typed);
    // The same calls are made for each service, whether it takes notes, words or reading progress.
    // At least one of them has to fail.
    const hasFailed = await failAll(async () => {
      if (key === "koReaderSyncConfig") await koreader.syncKOReaderProgress(async () => "id");
      await exportNote(testNote({ bookKey: "1", chapter: "One", text: "So it is." }));
      await exportWord({ word: "a", sentence: "", bookName: "", chapter: "", definition: "" });
    });
    expect(hasFailed).toBe(true);
  },
);

it.each(AiProviderList.map(({ id, defaultEndpoint }) => [id, defaultEndpoint] as const))(
  "keeps the key of a model of %s",
  async (providerId, endpoint) => {
    // The made-up address serves providers without a default one. The host does not matter, as the
    // stubbed fetch replaces it.
    const model = { providerId, endpoint: endpoint || "https://ai.test", modelName: "m", modelId: "m" };
    await saveModel({ ...model, apiKey: newMark() }, providerId);
    const record = listModels().find(({ key }) => key === providerId);
    const read = record && (await readModel(record));
    // The last mark is the one that was made for saveModel above.
    expect(read?.apiKey).toBe(marks.at(-1));
    const hasFailed = await failAll(async () => {
      await handleFetchModels({ ...model, apiKey: read?.apiKey ?? "" });
      await chatStream(model.endpoint, providerId, read?.apiKey ?? "", "m", [], () => {});
    });
    expect(hasFailed).toBe(true);
  },
);

it("keeps the login of a catalogue", async () => {
  const typed = { url: "https://books.test/opds", username: "ann", password: newMark() };
  // First with the login as it was typed, before anything is stored, then below with the one read
  // back from the catalogue.
  await failAll(() => fetchOPDSFeed(typed.url, typed));
  await addCatalog("Books", typed);
  const auth = await authOf(loadCatalogs()[0] ?? expect.fail("No catalogue"));
  expect(auth).toEqual(typed);
  const download = () => downloadBook(`${typed.url}/1.epub`, "file:///cache/1.epub", auth, () => {});
  // Two separate runs, since in a common one the failing feed would keep the download from being
  // tried.
  expect([await failAll(() => fetchOPDSFeed(typed.url, auth)), await failAll(download)]).toEqual([
    true,
    true,
  ]);
});

it.each(Object.keys(driveKinds) as DriveType[])("keeps the credential of the drive %s", async (type) => {
  // Drives with a form take their fields from its table. The others get a pair of tokens that
  // expires in about 104 days (9e9 milliseconds), so the access token is not out of date.
  const credential = isFormDrive(type)
    ? { ...fill(InputConfig[type].inputs) }
    : {
        ...fill([{ key: "refresh_token" }, { key: "access_token" }]),
        expires_at: Date.now() + 9e9,
        region: "0",
        service: type,
        version: 1,
      };
  // A drive with a port is sent straight to the small file server, as it does not go through the
  // stubbed fetch.
  if ("port" in credential) Object.assign(credential, { url: "127.0.0.1", port: String(filePort) });
  expect((await encryptToken(type, credential)).code).toBe(200);
  const drive = new SyncUtil(type, credential, { pace: 0, patience: 0.1 });
  await files.write(files.join(documentDirectory, "config", "small.txt"), "x");
  const hasFailed = await failAll(async () => {
    // Has its own attempt, so that the upload is tried even if listing fails.
    await attempt(() => drive.listFiles("config"));
    await drive.uploadFile("small.txt", "small.txt", "config");
    await drive.downloadFile("small.txt", "other.txt", "config");
    await drive.deleteFile("small.txt", "config");
  });
  await drive.closeClients();
  expect(hasFailed).toBe(true);
});

it("keeps the account's tokens", async () => {
  tokens.push(await TokenService.getToken("access_token"), await TokenService.getToken("refresh_token"));
  // An empty token would be found in every text, and a very short one by chance.
  expect(tokens.every((token) => token.length > 20)).toBe(true);
  await failAll(() => getUserRequest().sendEmailCode({ email: "ann@mail.test", lang: "en" }));
  expect(await failAll(() => getUserRequest().getUserInfo())).toBe(true);
  await failAll(() => getUserRequest().refreshUserToken());
});

it("sends and packs none of them, nor one that an earlier version left in its record", async () => {
  const definition = getBuiltinPluginCatalog()[0] ?? expect.fail("No services");
  // A record with the key still inside its config, written to the database without savePlugin.
  const left = (key: string) => ({
    ...createBuiltinVoicePluginRecord(definition, { apiKey: newMark() }, []),
    key,
  });
  // This one is there when readPlugins runs. The next one is saved afterwards, so the sync and the
  // backup meet a record that has not been through it.
  await DatabaseService.saveRecord(left("moved"), "plugins");
  await readPlugins();
  await DatabaseService.saveRecord(left("found"), "plugins");
  const sent: Record<string, Uint8Array> = {};
  // An empty drive that keeps every upload in memory under its path.
  const client: DriveClient = {
    listFileInfos: async () => [],
    uploadFile: async (from, path) => {
      sent[path] = await files.readBytes(from);
    },
    downloadFile: async () => {
      throw new Error("There is nothing");
    },
    deleteFile: async () => {},
  };
  await syncLibrary({ drive: new SyncUtil("webdav", {}, { client }) });
  expect(Object.keys(sent)).toContain("config/config.json");
  const texts: Record<string, string> = {};
  const server = {
    getSyncData: async () => "",
    updateSyncData: async (data: Record<string, string>) => void Object.assign(texts, data),
  };
  // The second time with a server, which receives its data as texts instead of files.
  await syncLibrary({ drive: new SyncUtil("webdav", {}, { client }), server });
  // Shows that the record itself was sent, so a missing mark means that its key was left out. The
  // checks for config.json and plugins.db serve the same end.
  expect(texts.plugins).toContain("found");
  await writeBackup("file:///cache/all.zip", () => {});
  const packed = unzipSync(await files.readBytes("file:///cache/all.zip"));
  expect(Object.keys(packed)).toContain("config/plugins.db");
  reportCrash(new Error("The last one"));
  // Reports are sent without being awaited. Waiting for this last one gives the earlier ones time
  // to arrive.
  await vi.waitFor(() => expect(reports.join()).toContain("The last one"));
  expect(marked({ ...sent, ...packed, ...texts, reports: reports.join("\n") })).toEqual([]);
  expect(ConfigService.getItem("aiModelConfig")).toContain("openai");
});
