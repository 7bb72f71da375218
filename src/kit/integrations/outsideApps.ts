// Dictionary and translator apps on the device that a selected text can be handed to: by a link that
// ends in the text, or on Android by an activity that takes it.

import type { Labelled } from "@/locales/textKey";

export type OutsideApp = Labelled & {
  value: string;
  type: "deeplink" | "intent";
  /** What the encoded text is appended to. */
  appUrl?: string;
  packageName?: string;
  className?: string;
  /** The iOS build may ask whether the app is there. */
  supportIOS: boolean;
};

const eudict: OutsideApp = {
  value: "eudict",
  label: "Eudict",
  type: "deeplink",
  appUrl: "eudic://peek/",
  supportIOS: true,
};

const youdao: OutsideApp = {
  value: "youdao",
  label: "Youdao Dictionary",
  type: "intent",
  appUrl: "yddict://m.youdao.com/dict?le=eng&q=",
  packageName: "com.youdao.dict",
  className: "com.youdao.dict.activity.ProcessTextActivity",
  supportIOS: true,
};

const kingsoftActivity = {
  packageName: "com.kingsoft",
  className: "com.kingsoft.SystemCopyMenuActivity",
};

export const DictPluginList: readonly Readonly<OutsideApp>[] = [
  eudict,
  {
    value: "dicttango",
    label: "DictTango",
    isOwnName: true,
    type: "deeplink",
    appUrl: "dttp://app.dicttango/WordLookup?word=",
    supportIOS: false,
  },
  {
    value: "moji",
    label: "Moji Dictionary",
    type: "deeplink",
    appUrl: "mojisho://?search=",
    supportIOS: true,
  },
  {
    value: "mdict",
    label: "Mdict",
    isOwnName: true,
    type: "intent",
    appUrl: "cn.mdict://",
    packageName: "cn.mdict",
    className: "cn.mdict.PopupForm",
    supportIOS: false,
  },
  {
    value: "colordict",
    label: "Color Dict",
    isOwnName: true,
    type: "intent",
    appUrl: "colordict://",
    packageName: "com.socialnmobile.colordict",
    className: "com.socialnmobile.colordict.activity.MainDialog",
    supportIOS: false,
  },
  {
    value: "meriamwebster",
    label: "Meriam-Webster",
    isOwnName: true,
    type: "deeplink",
    appUrl: "mw-collegiate://dictionary/",
    supportIOS: true,
  },
  youdao,
  {
    value: "kingsoft",
    label: "Iciba",
    type: "intent",
    appUrl: "iciba.kingsoft.word://",
    ...kingsoftActivity,
    supportIOS: false,
  },
];

export const TransPluginList: readonly Readonly<OutsideApp>[] = [
  {
    value: "google",
    label: "Google Translate",
    type: "intent",
    appUrl: "googletranslate://?sl=auto&text=",
    packageName: "com.google.android.apps.translate",
    className: "com.google.android.apps.translate.copydrop.gm3.TapToTranslateActivity",
    supportIOS: true,
  },
  {
    value: "yandex",
    label: "Yandex Translate",
    type: "intent",
    appUrl: "yandextranslate://translate?text=",
    packageName: "ru.yandex.translate",
    className: "ru.yandex.translate.ui.activities.QuickTrActivity",
    supportIOS: true,
  },
  youdao,
  {
    value: "deepl",
    label: "DeepL",
    type: "intent",
    packageName: "com.deepl.mobiletranslator",
    className: "com.deepl.mobiletranslator.MiniTranslatorActivity",
    supportIOS: false,
  },
  eudict,
  { value: "iciba", label: "Iciba", type: "intent", ...kingsoftActivity, supportIOS: false },
  // Its activity is not known here: the link is the way to reach it.
  {
    value: "pengdu",
    label: "Pengdu",
    type: "intent",
    appUrl: "oyomi://analyze?text=",
    supportIOS: true,
  },
];

/** The link that hands a text to an app, with blanks as %20. */
export function outsideAppLink(app: Pick<OutsideApp, "appUrl">, text: string): string {
  return `${app.appUrl ?? ""}${encodeURIComponent(text.replace(/\p{Surrogate}/gu, "\ufffd"))}`;
}
