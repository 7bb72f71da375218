// The reader's colour themes. The colours are stored exactly as written here and later compared as strings (the night
// background switches the engine to dark mode), so do not reformat them.

export interface PresetTheme {
  key: string;
  textColor: string;
  backgroundColor: string;
  title: string;
}

export const PresetThemeList: readonly Readonly<PresetTheme>[] = [
  { key: "yellow", textColor: "rgba(89, 68, 41,1)", backgroundColor: "rgba(233, 216, 188,1)", title: "羊皮" },
  { key: "green", textColor: "rgba(54, 80, 62,1)", backgroundColor: "rgba(197, 231, 207,1)", title: "护眼" },
  { key: "light", textColor: "rgba(0,0,0,1)", backgroundColor: "rgba(255,255,255,1)", title: "白天" },
  { key: "night", textColor: "rgba(255,255,255,1)", backgroundColor: "rgba(44,47,49,1)", title: "黑夜" },
  { key: "sepia", textColor: "rgba(93, 64, 55,1)", backgroundColor: "rgba(245, 235, 220,1)", title: "古卷" },
  { key: "blue", textColor: "rgba(28, 52, 84,1)", backgroundColor: "rgba(230, 240, 250,1)", title: "晨雾" },
  { key: "purple", textColor: "rgba(68, 42, 84,1)", backgroundColor: "rgba(240, 230, 250,1)", title: "紫萝" },
  { key: "pink", textColor: "rgba(84, 42, 68,1)", backgroundColor: "rgba(250, 235, 245,1)", title: "樱花" },
  { key: "brown", textColor: "rgba(74, 54, 42,1)", backgroundColor: "rgba(240, 230, 215,1)", title: "木纹" },
  { key: "gray", textColor: "rgba(64, 64, 64,1)", backgroundColor: "rgba(240, 240, 240,1)", title: "素雅" },
  {
    key: "darkgreen",
    textColor: "rgba(200, 220, 200,1)",
    backgroundColor: "rgba(25, 35, 30,1)",
    title: "深林",
  },
  {
    key: "darkblue",
    textColor: "rgba(200, 210, 230,1)",
    backgroundColor: "rgba(20, 30, 45,1)",
    title: "深海",
  },
  { key: "coral", textColor: "rgba(84, 50, 42,1)", backgroundColor: "rgba(255, 235, 230,1)", title: "珊瑚" },
  { key: "mint", textColor: "rgba(42, 74, 64,1)", backgroundColor: "rgba(230, 250, 245,1)", title: "薄荷" },
  {
    key: "lavender",
    textColor: "rgba(54, 42, 74,1)",
    backgroundColor: "rgba(245, 240, 255,1)",
    title: "薰衣",
  },
  { key: "cream", textColor: "rgba(74, 64, 42,1)", backgroundColor: "rgba(255, 250, 240,1)", title: "奶油" },
  {
    key: "darkbrown",
    textColor: "rgba(230, 215, 200,1)",
    backgroundColor: "rgba(35, 25, 20,1)",
    title: "深棕",
  },
  { key: "olive", textColor: "rgba(64, 74, 42,1)", backgroundColor: "rgba(240, 245, 230,1)", title: "橄榄" },
  { key: "rose", textColor: "rgba(84, 42, 54,1)", backgroundColor: "rgba(255, 240, 245,1)", title: "玫瑰" },
  { key: "slate", textColor: "rgba(54, 64, 74,1)", backgroundColor: "rgba(235, 240, 245,1)", title: "石板" },
];
