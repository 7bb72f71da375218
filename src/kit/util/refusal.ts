// Why a server has rejected a request. Its status alone does not tell: used-up credit comes as 401, 403 or 429, and as a
// code of the service's own in a reply with status 200.

/**
 * A server has answered, but rejected the request. `message` is the server's own wording: write it to the log, but do
 * not show it to the user.
 */
export class Refusal extends Error {
  constructor(
    message: string,
    /** The HTTP status, or the error code in the body of a 200 reply. */
    readonly status: number | string,
    /** All that the server has said, where the message is only a part of it. */
    readonly said = message,
  ) {
    super(message);
  }
}

export type RefusalReason =
  /** The key or password is wrong, or may not be used for this. */
  | "login"
  /** Nothing more until the user pays, or until the next day or month. */
  | "quota"
  /** Too many requests at once. */
  | "busy"
  | "region"
  /** The service has no model of the name that the user has given. */
  | "model"
  /** The key is right, but the user has not yet turned the service on in the account. */
  | "inactive"
  | "tooLong"
  | "outOfOrder"
  /** This address has nothing, or not what was asked for. */
  | "missing"
  | "other";

/**
 * What services are known to say, in small letters and without blanks and signs; the tests tell whose words these are.
 * The first that fits counts: many speak of a quota also when it is one for each minute, and of billing in any trouble.
 */
const sayings: readonly (readonly [RefusalReason, RegExp])[] = [
  ["region", /unsupportedcountry|userlocationisnotsupported/],
  ["model", /model.{0,80}?(notfound|(doesnot|not)exist)|notfounderrormessagemodel|模型不存在/],
  ["model", /(invalid|notavalid)model/],
  [
    "inactive",
    /accessnotconfigured|servicedisabled|usernotregistered|subscriptionrequired|modelnotopen|未开通|unpurchased|notgranted/,
  ],
  ["tooLong", /texttoolong|textsizelimit|contextlength|contextsize|maxcharacterlimit|maximumcontext/],
  ["tooLong", /promptistoolong|requesttoolarge|exceedstextlimit/],
  ["quota", /freeallocatedquota|perday|insufficientquota/],
  ["busy", /perminute|concurren|allocatedquota/],
  [
    "quota",
    /quotaexceeded|exceed\w*(your|its|current)\w*quota|volumequota|dailylimit|usagelimit|freetieronly/,
  ],
  ["quota", /insufficient(balance|credit)|balanceisinsufficient|creditbalance|anycredits|availablecredits/],
  [
    "quota",
    /spendinglimit|arrear|overdue|callsmonth|nofreeamount|serviceisolate|stopusing|欠费|余额不足|流量不足/,
  ],
  ["busy", /ratelimit|throttl|toomanyrequests|requestlimit|slowdown|frequency/],
  ["quota", /billing/],
  [
    "login",
    /(invalid|incorrect|getan)apikey|apikey(notvalid|expired)|loginfail|authfailure|unrecognizedclient/,
  ],
  ["login", /signaturedoesnot|invalidsignature|invalidaccesskey|notauthorized/],
  ["outOfOrder", /^internalerror|backendtimeout/],
];

/** Codes in replies with status 200. Where two services share one, it means the same. */
const codes: Partial<Record<RefusalReason, readonly string[]>> = {
  // Youdao, Baidu, MiniMax, NiuTrans, Alibaba Cloud.
  quota: ["401", "54004", "1008", "13001", "10013"],
  // Youdao, Baidu, MiniMax.
  login: ["108", "111", "202", "52003", "54001", "90107", "1004", "2049"],
  // Youdao, Baidu, Alibaba Cloud.
  inactive: ["110", "58002", "10010"],
  // Youdao, NiuTrans, Alibaba Cloud.
  tooLong: ["103", "10003", "10008"],
  busy: ["411", "412", "54003", "54005", "1002", "1039", "10001"],
  outOfOrder: ["52001", "52002", "1000", "1001", "10002"],
};

const statuses: Partial<Record<number, RefusalReason>> = {
  401: "login",
  402: "quota",
  403: "login",
  404: "missing",
  408: "busy",
  413: "tooLong",
  429: "busy",
  // DeepL's own.
  456: "quota",
};

export function reasonOf({ status, said }: Refusal): RefusalReason {
  // A web page may speak of anything.
  const isPage = /^\s*<(!doctype )?html/i.test(said);
  const text = isPage ? "" : said.toLowerCase().replace(/[\s\p{P}]/gu, "");
  const known = sayings.find(([, saying]) => saying.test(text))?.[0];
  if (known) return known;
  if (typeof status === "number") {
    if (status < 400) return "missing";
    return statuses[status] ?? (status >= 500 ? "outOfOrder" : "other");
  }
  // Whoever answers without the service's code is not the service.
  if (!status) return "missing";
  const reasons = Object.entries(codes) as [RefusalReason, readonly string[]][];
  return reasons.find(([, listed]) => listed.includes(status))?.[0] ?? "other";
}
