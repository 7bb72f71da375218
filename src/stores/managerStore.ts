// The app-wide store. Nothing is stored here permanently: `fetch…` actions copy the settings into the store, and
// whoever changes a setting calls the matching one. What is no setting has a `set…` action, also where the app itself
// so far only changes it together with other fields, by `setState`.

import { create } from "zustand";
import { updateFromStore } from "@/device/system/storeUpdate";
import type { AccountDevice, AccountLogin } from "@/kit/account/userRequest";
import type { AddBookConfig } from "@/kit/library/addBookConfig";
import { outsideTrash } from "@/kit/library/trash";
import { Book } from "@/kit/records/records";
import { ConfigService, type StoredObject } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import type { Labelled } from "@/locales/textKey";
import { getStableUpdateInfo, getUpdateInfo } from "@/services/account/publicServer";
import { registerExitAppCallback } from "@/services/account/session";
import { loadLoginOptions, loadUserInfo, type UserInfo } from "@/services/account/userInfo";
import { AppConfig } from "@/services/appConfig";
import type { CustomFont } from "@/services/display/customFont";
import { TokenService } from "@/services/tokenService";
import type { SheetName } from "./sheetName";
import { decideUpdate, readUpdateFeed, type UpdateRecord } from "./updateDecision";

export interface SortCode {
  /** For books: 1 reading time, 2 name, 3 date added, 4 size, 5 progress. For notes: 1 date added. */
  sort: number;
  /** 1 ascending, 2 descending. */
  order: number;
}

export type SheetEntry = Labelled & {
  value: string;
  /** A smaller line below the label, already translated. */
  detail?: string;
  [member: string]: unknown;
};

export interface SheetAnswer {
  label: string;
  value: string;
}

export interface ListSheetRequest {
  title: string;
  /** An explanation, already translated. */
  text?: string;
  list: readonly SheetEntry[];
  /** Identifies the question in `sheetValueTarget` when the answer arrives. */
  target: string;
  defaultValue: string;
  height: number;
  isDismiss: boolean;
}

export interface InputEntry {
  type: "input";
  key: string;
  /** This and `note` are already translated. */
  placeholder: string;
  defaultValue?: string;
  required?: boolean;
  isPassword?: boolean;
  numberOfLines?: number;
  example?: string;
  note?: string;
}

export type InputValues = Record<string, string>;

export interface InputSheetRequest {
  title: string;
  inputs: readonly InputEntry[];
  height: number;
  handleConfirm: (values: InputValues) => void | Promise<void>;
  isShowTest?: boolean;
  handleTest?: (values: InputValues) => void | Promise<void>;
  requiresAuth?: boolean;
}

export type { AddBookConfig, UpdateRecord, UserInfo };

export type SelectBookMode = "multiSelect" | "shelf" | "deleteInvalid" | "deleteDuplicate";

export type AppState = "active" | "inactive" | "background" | "unknown" | "extension";

const defaultSortCode: SortCode = { sort: 1, order: 2 };

const initialState = {
  /** The book of the open reader or details sheet. It keeps its value when they close. */
  currentBook: new Book("", "", "", "", "", "", "", "", 0, 0, "", ""),
  /** The files in the add-book sheet. */
  addBookConfigs: null as readonly AddBookConfig[] | null,
  /** A counter, and no key: when it changes, book items reload their cover and progress. */
  renderBookKey: 0,
  /** A counter, too: when it changes, the library's lists reload covers and files. */
  renderFlag: 0,
  unreadNotificationCount: 0,
  currentSheet: "" as SheetName | "",
  /** The address of the local server, not of the account server. */
  serverUrl: "",
  serverInstance: null as { stop: () => Promise<void> } | null,
  appState: "active" as AppState,
  /** What the sheet for selecting books is opened for. */
  selectBookMode: "shelf" as SelectBookMode,
  /** The answer from a list sheet, and the `target` of the question that it belongs to. */
  sheetValue: null as SheetAnswer | null,
  sheetValueTarget: "",
  sheetInputConfig: null as InputSheetRequest | null,
  sheetListConfig: {
    title: "",
    list: [],
    target: "openLink",
    defaultValue: "",
    height: 200,
    isDismiss: true,
  } as ListSheetRequest,
  sortedTabList: [] as readonly string[],
  sortedFloatingButtonList: [] as readonly string[],
  hiddenFloatingButtonList: [] as readonly string[],
  sortedMenuList: [] as readonly string[],
  hiddenMenuList: [] as readonly string[],
  /** The app has started the current sync by itself. */
  autoRefreshing: false,
  /** A sync was requested or is running. Setting it starts one. */
  refreshing: false,
  browserUrl: "",
  /** The accent colour. Light and dark mode are `appSkin`. */
  theme: "default",
  isDarkMode: false,
  isEinkMode: false,
  customFonts: {} as StoredObject<CustomFont>,
  /** The app's script may be updated without a new version from the store. */
  allowHotUpdate: false,
  fontList: [] as readonly string[],
  /** The app's text scale, 1 being normal. */
  systemFontSize: readFontScale(),
  /** It has been decided whether the app syncs at its start. */
  finishSyncCheck: false,
  /** Books on a shelf are left out of the home tab. */
  isHideShelfBook: false,
  /** Signed in to the account server. */
  isAuthed: false,
  /** The drive that the app syncs with; "" if none is bound. */
  defaultSyncOption: "",
  bookSortCode: defaultSortCode,
  noteSortCode: defaultSortCode,
  bookDisplayMode: setting("bookDisplayMode"),
  noteDisplayMode: "card",
  /** The font of the app's own texts, not of books. */
  systemFont: setting("systemFont"),
  currentShelfName: "",
  shelfList: {} as StoredObject<readonly string[]>,
  sortedShelfList: [] as readonly string[],
  txtParserList: [] as readonly string[],
  kindleDeviceList: [] as readonly string[],
  /** The new version that is offered. */
  changeLog: null as UpdateRecord | null,
  appSkin: "system",
  /** Without those in the trash. */
  recentBookList: [] as readonly string[],
  /** The drives that are bound. */
  dataSourceList: [] as readonly string[],
  /** Null until they are loaded. */
  loginOptionList: null as readonly AccountLogin[] | null,
  userInfo: null as UserInfo | null,
  bookDownloadProgress: {} as Readonly<Record<string, number>>,
  /** For the sheet that asks which of the account's devices to remove when there are too many. */
  deviceRemovalConfig: null as { devices: readonly AccountDevice[]; onConfirm?: () => void } | null,
};

type State = typeof initialState;

const set = <Field extends keyof State>(field: Field, value: State[Field]): State[Field] => {
  useManagerStore.setState({ [field]: value } as Pick<State, Field>);
  return value;
};
const setter =
  <Field extends keyof State>(field: Field) =>
  (value: State[Field]): void => {
    set(field, value);
  };
const list = (name: string) => ConfigService.getAllListConfig(name);
/** The names in their order. Some may be missing there, such as what came back after a restore. */
const listedAndOthers = (order: string, object: string) => [
  ...new Set([...list(order), ...Object.keys(ConfigService.getAllObjectConfig(object))]),
];

const actions = {
  setDeviceRemovalConfig: setter("deviceRemovalConfig"),
  setCurrentBook: setter("currentBook"),
  setUnreadNotificationCount: setter("unreadNotificationCount"),
  setAppState: setter("appState"),
  setFinishSyncCheck: setter("finishSyncCheck"),
  setSelectBookMode: setter("selectBookMode"),
  setDefaultSyncOption: setter("defaultSyncOption"),
  setAutoRefreshing: setter("autoRefreshing"),
  setIsDarkMode: setter("isDarkMode"),
  setRenderFlag: setter("renderFlag"),
  setChangelog: setter("changeLog"),
  setBrowserUrl: setter("browserUrl"),
  setServerUrl: setter("serverUrl"),
  setServerInstance: setter("serverInstance"),
  setUserInfo: setter("userInfo"),
  setCurrentSheet: setter("currentSheet"),
  setSheetInputConfig: setter("sheetInputConfig"),
  setCurrentShelfName: setter("currentShelfName"),
  setSheetListConfig: setter("sheetListConfig"),
  setSheetValueTarget: setter("sheetValueTarget"),
  setSheetValue: setter("sheetValue"),
  setAddBookConfigs: setter("addBookConfigs"),
  setRenderBookKey(value: number | ((current: number) => number)): void {
    set(
      "renderBookKey",
      typeof value === "function" ? value(useManagerStore.getState().renderBookKey) : value,
    );
  },
  setBookDownloadProgress(bookKey: string, progress: number | null): void {
    const { [bookKey]: _, ...others } = useManagerStore.getState().bookDownloadProgress;
    set("bookDownloadProgress", progress === null ? others : { ...others, [bookKey]: progress });
  },

  fetchCustomFonts: () => set("customFonts", ConfigService.getAllObjectConfig<CustomFont>("customFonts")),
  fetchSortedTabList: () => set("sortedTabList", list("sortedTabList")),
  fetchSortedFloatingButtonList: () => set("sortedFloatingButtonList", list("sortedFloatingButtonList")),
  fetchHiddenFloatingButtonList: () => set("hiddenFloatingButtonList", list("hiddenFloatingButtonList")),
  fetchSortedMenuList: () => set("sortedMenuList", list("sortedMenuList")),
  fetchHiddenMenuList: () => set("hiddenMenuList", list("hiddenMenuList")),
  fetchSystemFontSize: () => set("systemFontSize", readFontScale()),
  fetchIsEinkMode: () => set("isEinkMode", isOn("isEnableEinkMode")),
  fetchIsHideShelfBook: () => set("isHideShelfBook", isOn("isHideShelfBook")),
  fetchKindleDeviceList: () => set("kindleDeviceList", listedAndOthers("kindleDeviceList", "kindleDevices")),
  fetchTxtParserList: () => set("txtParserList", list("txtParserList")),
  fetchSystemFont: () => set("systemFont", setting("systemFont")),
  fetchFontList: () => set("fontList", list("fontList")),
  fetchRecentBookList: () => set("recentBookList", outsideTrash(list("recentBooks"))),
  fetchDarkMode: () => set("appSkin", setting("appSkin")),
  fetchTheme: () => set("theme", setting("theme")),
  fetchNoteDisplayMode: () => set("noteDisplayMode", setting("noteDisplayMode")),
  fetchDefaultSyncOption: () => set("defaultSyncOption", ConfigService.getItem("defaultSyncOption") || ""),
  fetchDataSourceList: () => set("dataSourceList", list("dataSourceList")),
  fetchBookDisplayMode: () => set("bookDisplayMode", setting("bookDisplayMode")),
  fetchBookSortCode: () => set("bookSortCode", readSortCode("bookSortCode")),
  fetchNoteSortCode: () => set("noteSortCode", readSortCode("noteSortCode")),
  fetchShelfList: () => set("shelfList", ConfigService.getAllMapConfig("shelfList")),
  fetchSortedShelfList: () => set("sortedShelfList", listedAndOthers("sortedShelfList", "shelfList")),

  async fetchIsAuthed(): Promise<boolean> {
    try {
      const isAuthed = (await TokenService.getToken("is_authed")) === "yes";
      if (isAuthed && !ConfigService.getItem("serverRegion")) ConfigService.setItem("serverRegion", "global");
      return set("isAuthed", isAuthed);
    } catch (error) {
      console.error("fetchIsAuthed error:", error);
      return false;
    }
  },
  fetchUserInfo: async (): Promise<UserInfo> => set("userInfo", await loadUserInfo()) ?? {},
  fetchLoginOptionList: async () => set("loginOptionList", await loadLoginOptions()),

  /** Rejects without a change if the update feed cannot be reached. */
  async fetchChangeLog(): Promise<void> {
    const isStable = setting("updateChannel") === "stable";
    const feed = readUpdateFeed(await (isStable ? getStableUpdateInfo() : getUpdateInfo()));
    // Writing it at every start would add a change to the sync journal each time.
    if (setting("latestVersion") !== feed.version)
      ConfigService.setReaderConfig("latestVersion", feed.version);
    // The store installs new versions itself.
    if (AppConfig.distributionChannel === "play-store") {
      updateFromStore().catch((error) => console.info("In-app update unavailable:", error));
      useManagerStore.setState({ changeLog: null, allowHotUpdate: false });
      return;
    }
    const updateChannel = setting("updateChannel");
    const choices = { running: AppConfig.version, updateChannel, skipVersion: setting("skipVersion") };
    const decision = decideUpdate(feed, choices);
    if (decision.updateChannel !== updateChannel) {
      ConfigService.setReaderConfig("updateChannel", decision.updateChannel);
    }
    useManagerStore.setState({ changeLog: decision.changeLog, allowHotUpdate: decision.allowHotUpdate });
  },
};

export const useManagerStore = create<State & typeof actions>()(() => ({ ...initialState, ...actions }));

// Updates the screens whenever a session ends, for whatever reason.
registerExitAppCallback(() => {
  const { fetchIsAuthed, fetchDefaultSyncOption, fetchDataSourceList } = useManagerStore.getState();
  useManagerStore.setState({ userInfo: null, loginOptionList: null });
  fetchDefaultSyncOption();
  fetchDataSourceList();
  void fetchIsAuthed();
});

function readFontScale(): number {
  return setting("systemFontSize") || 1;
}

/** Invalid sort codes give the default order. */
export function readSortCode(key: "bookSortCode" | "noteSortCode"): SortCode {
  try {
    const stored: Partial<SortCode> = JSON.parse(setting(key) || "{}") ?? {};
    const isSound = typeof stored.sort === "number" && typeof stored.order === "number";
    return isSound ? { sort: Number(stored.sort), order: Number(stored.order) } : defaultSortCode;
  } catch {
    return defaultSortCode;
  }
}
