// The fonts that can be downloaded from the storage server, one row for each file.

export interface FeaturedFontEntry {
  /** The file name without ".ttf". The installed font is stored under this id, too. */
  id: string;
  /** This and the words of `style` are translated where the catalogues have them. */
  fontName: string;
  fontFamily: string;
  style: string;
  /** Path relative to the server's `/fonts` folder. */
  url: string;
}

/**
 * Reads the style from a file name: "Poppins-BoldItalic" is "Bold Italic", "Lora-Italic-VF" is "Italic", "Lora-VF" is
 * "Regular".
 */
function styleOf(id: string): string {
  const [base = "", ending = "Regular"] = id.replace(/-VF$/, "").split("-");
  return (base.endsWith("Mono") ? "Mono " : "") + ending.replace(/(.)Italic$/, "$1 Italic");
}

function family(fontFamily: string, folder: string, ids: string[]): FeaturedFontEntry[] {
  return ids.map((id) => {
    const region = /(HK|JP|KR|TC)-VF$/.exec(id)?.[1];
    const fontName = region ? `${fontFamily} ${region}` : fontFamily;
    return { id, fontName, fontFamily, style: styleOf(id), url: `/${folder}/${id}.ttf` };
  });
}

const styles = (base: string, names: string) => names.split(" ").map((name) => `${base}-${name}`);
const variable = (base: string) => [`${base}-VF`, `${base}-Italic-VF`];
const withRegions = (base: string) => [
  ...variable(base),
  ...["HK", "JP", "KR", "TC"].map((region) => `${base}${region}-VF`),
];
const withItalics = (base: string, weights: string) =>
  weights
    .split(" ")
    .flatMap((weight) => styles(base, `${weight} ${weight === "Regular" ? "" : weight}Italic`))
    .sort();

export const ChineseFonts: readonly FeaturedFontEntry[] = [
  family("LXGW Wenkai", "LXGW_Wenkai", [
    ...styles("LXGWWenKai", "Light Medium Regular"),
    ...styles("LXGWWenKaiMono", "Light Medium Regular"),
  ]),
  family("Noto Sans SC", "Noto_Sans", styles("NotoSansSC", "Bold ExtraLight Heavy Light Medium Regular")),
  family(
    "Noto Serif SC",
    "Noto_Serif",
    styles("NotoSerifSC", "Bold ExtraLight Heavy Light Medium Regular SemiBold"),
  ),
  family("Zhuque Fangsong", "ZhuqueFangsong", ["ZhuqueFangsong-Regular"]),
  family("Jing Hua Laosong", "JingHuaLaoSong", ["JingHuaLaoSong-Regular"]),
  family("Hui Wen Zhengkai", "HuiWenZhengKai", ["HuiWenZhengKai"]),
  family("Hui Wen Fangsong", "HuiWenFangSong", ["HuiWenFangSong"]),
].flat();

export const NonChineseFonts: readonly FeaturedFontEntry[] = [
  family("EB Garamond", "EB_Garamond", variable("EBGaramond")),
  family("Inter", "Inter", variable("Inter")),
  family("Lora", "Lora", variable("Lora")),
  family("Montserrat", "Montserrat", variable("Montserrat")),
  family("Noto Sans", "Noto_Sans", withRegions("NotoSans")),
  family("Noto Serif", "Noto_Serif", withRegions("NotoSerif")),
  family("Open Sans", "Open_Sans", variable("OpenSans")),
  family("Playfair Display", "Playfair_Display", variable("PlayfairDisplay")),
  family(
    "Poppins",
    "Poppins",
    withItalics("Poppins", "Thin ExtraLight Light Regular Medium SemiBold Bold ExtraBold Black"),
  ),
  family("PT Serif", "PT_Serif", withItalics("PTSerif", "Regular Bold")),
  family("Quicksand", "Quicksand", ["Quicksand-VF"]),
  family("Roboto", "Roboto", withItalics("Roboto", "Thin Light Regular Medium Bold Black")),
  family("Ubuntu", "Ubuntu", withItalics("Ubuntu", "Light Regular Medium Bold")),
].flat();

/** All families. Those for the interface language's script come first. */
export function featuredFamilies(lang = ""): { name: string; rows: FeaturedFontEntry[] }[] {
  const all = lang.startsWith("zh")
    ? [...ChineseFonts, ...NonChineseFonts]
    : [...NonChineseFonts, ...ChineseFonts];
  const names = [...new Set(all.map(({ fontFamily }) => fontFamily))];
  return names.map((name) => ({ name, rows: all.filter(({ fontFamily }) => fontFamily === name) }));
}
