// The text-to-speech voices of the account server: its own, and those of a cloud service.

import azureVoices from "./azureVoices.json";

export interface ServerVoice {
  /** The voice's id on the server. */
  name: string;
  gender: string;
  displayName: string;
  locale: string;
}

/** A voice's id is a letter for the language, a letter for the gender, and a first name. */
const officialNames: readonly [locale: string, language: string, names: string][] = [
  ["en-US", "English (US)", "af_alloy af_aoede af_bella af_heart af_jessica af_kore af_nicole af_nova"],
  ["en-US", "English (US)", "af_river af_sarah af_sky am_adam am_echo am_eric am_fenrir am_liam"],
  ["en-US", "English (US)", "am_michael am_onyx am_puck am_santa"],
  ["en-GB", "English (UK)", "bf_alice bf_emma bf_isabella bf_lily bm_daniel bm_fable bm_george bm_lewis"],
  ["es-ES", "Español", "ef_dora em_alex em_santa"],
  ["fr-FR", "Français", "ff_siwis"],
  ["hi-IN", "हिन्दी", "hf_alpha hf_beta hm_omega hm_psi"],
  ["it-IT", "Italiano", "if_sara im_nicola"],
  ["ja-JP", "日本語", "jf_alpha jf_gongitsune jf_nezumi jf_tebukuro jm_kumo"],
  ["pt-BR", "Português (Brasil)", "pf_dora pm_alex pm_santa"],
  ["zh-CN", "中文", "zf_xiaoxiao zm_yunxi zf_xiaoyi zm_yunyang zm_yunxia zm_yunjian zf_xiaoni zf_xiaobei"],
];

const provinces: Record<string, string> = { zf_xiaoni: " 陕西", zf_xiaobei: " 辽宁" };

export const OfficialVoiceList: readonly (ServerVoice & { language: string })[] = officialNames.flatMap(
  ([locale, language, names]) =>
    names.split(" ").map((name) => ({
      name,
      gender: name.charAt(1) === "f" ? "female" : "male",
      displayName: name.charAt(3).toUpperCase() + name.slice(4) + (provinces[name] ?? ""),
      locale,
      language,
    })),
);

export const AzureTTSVoiceList: readonly ServerVoice[] = azureVoices.map(
  ([name = "", locale = "", gender = "", displayName = ""]) => ({ name, gender, displayName, locale }),
);
