// Eudic: the word goes into a study list, with its sentence.

import { dig, listAt, textAt } from "@/kit/util/dig";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { bodyOf, logged, type Remember, type WordService } from "./wordService";

const API_BASE = "https://api.frdic.com/api/open/v1/studylist";
/**
 * The list that takes the word when no name is entered, the name is not found or the lookup fails.
 */
const USUAL_LIST = "0";

export const eudic: WordService = {
  name: "Eudic",
  mode: "isEnableEudicSync",
  recordKey: "eudicSyncConfig",
  // Only the token is required: language and list have defaults.
  lack: ({ accessToken }) => (accessToken ? undefined : "config is missing or accessToken is not set"),

  // Reads the categories, which needs a valid token but adds no word.
  async check(record) {
    await bodyOf(linkFor(record).call("GET", `/category?language=${languageOf(record)}`));
  },

  async send({ word, sentence = "" }, record, remember) {
    const link = linkFor(record);
    const language = languageOf(record);
    // Comes before the word is sent, as the request must name its list. studyList catches its own
    // errors, so a failed lookup does not keep the word from being sent.
    const list = await studyList(link, record, language, remember);
    await bodyOf(
      link.call("POST", "/word", { language, word, context_line: sentence, category_ids: [list] }),
    ).catch(logged(link, `Failed to add word "${word}" to study list (category: ${list}):`));
    return true;
  },
};

const languageOf = (record: ServiceRecord): string => record.language || "en";

const linkFor = (record: ServiceRecord): ServiceLink =>
  new ServiceLink(eudic.name, record, API_BASE, {
    Authorization: `NIS ${record.accessToken}`,
    "Content-Type": "application/json",
    "User-Agent": "Mozilla/5.0",
  });

async function studyList(
  link: ServiceLink,
  record: ServiceRecord,
  language: string,
  remember: Remember,
): Promise<string> {
  const name = record.categoryName?.trim();
  // Tested before the stored ID, so clearing the name leads back to the usual list even while an
  // ID is still in the record.
  if (!name) return USUAL_LIST;
  // An ID from an earlier lookup saves the request for the categories.
  if (record.categoryId) return record.categoryId;
  try {
    const lists = listAt(
      await bodyOf(link.call("GET", `/category?language=${encodeURIComponent(language)}`)),
      "data",
    );
    // The name must match exactly, capitals included; only the blanks around the user's entry were
    // dropped.
    const found = lists.find((list) => dig(list, "name") === name);
    if (!found)
      link.log(
        `Category "${name}" not found among available categories:`,
        lists.map((list) => dig(list, "name")),
      );
    const id = textAt(found, "id") || USUAL_LIST;
    // The fallback is remembered like a real match, so the next words do not search again.
    await remember("categoryId", id);
    return id;
  } catch (error) {
    link.log("Failed to fetch category list:", error);
    // Nothing is remembered on this path, so the next word tries the lookup again.
    return USUAL_LIST;
  }
}
