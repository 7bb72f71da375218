// Free dictionaries that are available for download.

export interface CloudDict {
  /**
   * Unique in the list. Hyphens and underscores both occur, as in "et-tedict" and "tcm_textbook",
   * so use an id exactly as it stands and don't build it from the name.
   */
  id: string;
  /**
   * Mostly English, but "tcm_textbook" has its Chinese name here as well.
   */
  name: string;
  /** The dictionary's name in Chinese. */
  translation: string;
  /** The dictionary's author or publisher. */
  source: string;
}

/**
 * Every row fills all four fields. Where there is no separate Chinese name, as for "moby" and
 * "wordnet", `translation` repeats `name`, so a screen can show it without a fallback.
 */
export const CloudDictList: readonly Readonly<CloudDict>[] = [
  {
    id: "basic-english-irish",
    name: "Basic English-Irish Dictionary",
    translation: "简明英爱词典",
    source: "FreeDict",
  },
  {
    id: "english-italian",
    name: "English-Italian Dictionary",
    translation: "简明英意词典",
    source: "FreeDict",
  },
  { id: "cc-cedict", name: "CC-CEDICT", translation: "简明中英词典", source: "CC-CEDICT" },
  { id: "et-tedict", name: "ET-TEDICT", translation: "简明中英英中词典", source: "ET-TEDICT" },
  { id: "jmdict", name: "Japanese English Dictionary", translation: "简明日英词典", source: "JMdict" },
  { id: "moby", name: "Moby Thesaurus", translation: "Moby Thesaurus", source: "Moby Project" },
  { id: "wordnet", name: "Wordnet", translation: "Wordnet", source: "WordNet" },
  {
    id: "opted",
    name: "Online Plain Text English Dictionary",
    translation: "简明英英词典",
    source: "OPTED",
  },
  {
    id: "english-arabic",
    name: "English-Arabic Dictionary",
    translation: "简明英阿词典",
    source: "FreeDict",
  },
  { id: "tcm_textbook", name: "中医教材仓库", translation: "中医教材仓库", source: "中医教材仓库" },
  { id: "ecdict", name: "ECDICT", translation: "简明英汉字典增强版", source: "ECDICT" },
];
