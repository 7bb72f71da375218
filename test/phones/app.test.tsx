// Starts the complete app as on a phone: real screens, services and device modules, with fakes for the native modules.

import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, it, jest } from "@jest/globals";
import { zipSync } from "fflate";
import type { ShownPage } from "./native/webView";

type Testing = typeof import("expo-router/testing-library");

/** Starts the app anew. Files are kept, and everything in memory is new. */
function startApp(initialUrl = "/"): Testing {
  require("expo-router/testing-library").cleanup();
  jest.resetModules();
  require("../../src/device/start");
  const testing: Testing = require("expo-router/testing-library");
  const { render } =
    require("@testing-library/react-native") as typeof import("@testing-library/react-native");
  // The testing library would otherwise render the routes with fake timers.
  process.env.EXPO_ROUTER_IMPORT_MODE = "sync";
  const { ExpoRoot }: typeof import("expo-router") = require("expo-router");
  render(<ExpoRoot context={testing.getMockContext("./src/routes")} location={initialUrl} />);
  testing.configure({ asyncUtilTimeout: 10_000 });
  // The app updates itself outside of the tests' actions, which React would warn about.
  Reflect.set(globalThis, "IS_REACT_ACT_ENVIRONMENT", false);
  return testing;
}

/** Fires the layout events with which a phone reports each view's size. */
function layOut({ screen, fireEvent }: Testing): void {
  const layout = { x: 0, y: 0, width: 400, height: 800 };
  for (const view of screen.root.findAll(({ props, type }) => typeof type === "string" && !!props.onLayout))
    fireEvent(view, "layout", { nativeEvent: { layout } });
}

const pathNow = (): string =>
  require("expo-router/build/global-state/router-store").store.getRouteInfo().pathname;
const openRoutes = (): string[] =>
  require("expo-router/build/global-state/router-store").store.state.routes[0].state.routes.map(
    ({ name }: { name: string }) => name,
  );
const pages = (): ShownPage[] => require("react-native-webview").shownPages;

afterEach(() => require("expo-router/testing-library").cleanup());

it("imports books shared by another app, and opens them after a restart", async () => {
  const app = startApp();
  await app.waitFor(() => expect(app.screen.getAllByText("Home")).not.toHaveLength(0));
  const { ExpoShareIntentModule } = globalThis.expo
    .modules as typeof import("./native/expoModules").expoModules;
  await app.act(async () => ExpoShareIntentModule.share(books));
  for (const name of Object.keys(books)) await findBook(app, name);
  // The temporary copies of the shared files have been deleted.
  const left = ["cache", "Shared/AppGroup"].flatMap((folder) =>
    existsSync(join(phone, folder)) ? readdirSync(join(phone, folder)) : [],
  );
  expect(left.filter((name) => /\.(epub|cbz)$/.test(name))).toEqual([]);
  app.fireEvent.press(await findBook(app, "A comic.cbz"));
  await app.waitFor(() => expect(pathNow()).toBe("/comic-reader"));
  const { AppState }: typeof import("react-native") = require("react-native");
  const listeners = jest.mocked(AppState.addEventListener).mock.calls;
  for (const state of ["active", "background"] as const)
    await app.act(async () => {
      for (const [event, hear] of listeners) if (event === "change") hear(state);
    });
  expect(pathNow()).toBe("/comic-reader");

  const later = startApp();
  later.fireEvent.press(await findBook(later, "A comic.cbz"));
  await later.waitFor(() => expect(pathNow()).toBe("/comic-reader"));
  const { router }: typeof import("expo-router") = require("expo-router");
  await later.act(async () => router.back());
  later.fireEvent.press(await findBook(later, "A novel.epub"));
  await later.waitFor(() => expect(pathNow()).toBe("/reader"));
  await later.waitFor(() =>
    expect(
      pages()
        .flatMap(({ scripts }) => scripts)
        .join(),
    ).toContain("initMobileBook"),
  );

  // A link to the library must not close the open book, or no other book could be opened there.
  const { Linking }: typeof import("react-native") = require("react-native");
  const links = jest.mocked(Linking.addEventListener).mock.calls;
  const follow = (url: string) =>
    later.act(async () => {
      for (const [, hear] of links) hear({ url });
    });
  await follow("veldo-reader://book-list");
  await later.waitFor(() => expect(openRoutes()).toEqual(["(tabs)", "book-list"]));
  await follow("veldo-reader://");
  await later.waitFor(() => expect(openRoutes()).toEqual(["(tabs)"]));
});

const phone = globalThis.phoneFolder ?? "";
const books = { "A novel.epub": "a book", "A comic.cbz": zipSync({ "1.png": new Uint8Array(100) }) };

const findBook = (app: Testing, fileName: string) =>
  app.waitFor(() => {
    layOut(app);
    const [book] = app.screen.getAllByLabelText(new RegExp(fileName.replace(/\..*/, "")));
    if (!book) throw new Error("The book is not listed");
    return book;
  });

it("renders every screen", async () => {
  const app = startApp();
  await app.waitFor(() => expect(app.screen.getAllByText("Home")).not.toHaveLength(0));
  const { router }: typeof import("expo-router") = require("expo-router");
  const {
    useManagerStore,
  }: typeof import("../../src/stores/managerStore") = require("../../src/stores/managerStore");
  useManagerStore.setState({ browserUrl: "https://example.org" });
  const faults: string[] = [];
  for (const path of screens) {
    await app.act(async () => router.push(path));
    await app.waitFor(() => expect(pathNow()).toBe(path)).catch(() => faults.push(`${path} is not reached`));
    layOut(app);
    // The error screen of the app.
    if (app.screen.queryByText("Something went wrong")) faults.push(`${path} fails`);
  }
  expect(faults).toEqual([]);
});

const screens = (readdirSync("src/routes", { recursive: true }) as string[])
  // The comic reader needs a comic.
  .filter((name) => !/^[+_]|_layout|^comic/.test(name) && name.endsWith(".tsx"))
  .map((name) => `/${name.replace(/\(tabs\)\/|\.tsx$|index\.tsx$/g, "")}`);
