// Holds every module of the phones to the type of its twin: a line that does not compile names one that differs.

type Held<Twin, _Phone extends Twin> = Twin;

export type Twins = [
  Held<typeof import("./network/http"), typeof import("./network/http.native")>,
  Held<typeof import("./screen/loadFont"), typeof import("./screen/loadFont.native")>,
  Held<typeof import("./storage/changes"), typeof import("./storage/changes.native")>,
  Held<typeof import("./storage/files"), typeof import("./storage/files.native")>,
  Held<typeof import("./storage/secureStore"), typeof import("./storage/secureStore.native")>,
  Held<typeof import("./storage/sqlite"), typeof import("./storage/sqlite.native")>,
  Held<typeof import("./system/system"), typeof import("./system/system.native")>,
];
