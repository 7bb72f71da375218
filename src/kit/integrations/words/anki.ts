// Anki, through its add-on AnkiConnect: the word becomes a card of a note model of our own.

import { listAt, textAt } from "@/kit/util/dig";
import { Refusal } from "@/kit/util/refusal";
import { withoutTrailingSlash } from "@/kit/util/serverAddress";
import type { TextKey } from "@/locales/textKey";
import { ServiceLink } from "../serviceLink";
import type { ServiceRecord } from "../serviceRecords";
import { bodyOf, logged, type WordService } from "./wordService";

const noDeck: TextKey = "Anki has no deck of this name. Please create it there or enter another name.";

const modelName = "Veldo Reader Word";
/**
 * The field names here, the placeholders in the templates and the keys of `fields` in send must
 * stay the same; a change to one needs the others changed too.
 */
const model = {
  modelName,
  inOrderFields: ["Word", "Sentence", "Book", "Chapter", "Definition"],
  cardTemplates: [
    {
      Name: "Card 1",
      Front: "<b>{{Word}}</b><br><br>{{Sentence}}<br><br><i>{{Book}}</i><br>{{Chapter}}",
      Back: "{{Definition}}",
    },
  ],
};

/** A card shows its fields as HTML, scripts included; what comes from a book is text. */
const asText = (text = ""): string => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

export const anki: WordService = {
  name: "Anki",
  mode: "isEnableAnkiSync",
  recordKey: "ankiSyncConfig",
  // Only the deck is required, since linkFor has defaults for host and port.
  lack: ({ deckName }) => (deckName ? undefined : "config is missing or deckName is not set"),

  async check(record) {
    const reply = await linkFor(record).ask("deckNames", {});
    // AnkiConnect reports a refusal in the reply's `error`, so this is read first; otherwise a
    // refused key would look like a missing deck.
    const refusal = textAt(reply, "error");
    if (refusal) throw new Refusal(refusal, 403);
    if (!listAt(reply, "result").includes(record.deckName)) throw new Error(noDeck);
  },

  async send({ word, sentence, bookName, chapter, definition = "" }, record, remember) {
    const { deckName } = record;
    const { link, address, ask } = linkFor(record);
    // Asks for the names first and creates the model only when it is not among them, so it can be
    // called again at any time.
    const provideModel = async () => {
      if (listAt(await ask("modelNames", {}), "result").includes(modelName)) return;
      await ask("createModel", model).catch(logged(link, `Failed to create model "${modelName}":`));
    };

    // Once the name is remembered in the record, later words skip this request. The name serves
    // only as a mark: the note below uses the constant.
    if (!record.modelName) {
      await provideModel().catch(logged(link, `Failed to fetch model names from ${address}:`));
      await remember("modelName", modelName);
    }
    const fields = {
      Word: asText(word),
      Sentence: asText(sentence),
      Book: asText(bookName),
      Chapter: asText(chapter),
      Definition: definition,
    };
    const note = { deckName, modelName, fields, options: { allowDuplicate: false }, tags: [] };
    // Gives the text of Anki's error, which is empty when the card was made. It is a function
    // because it may have to run twice.
    const add = async () => {
      const reply = await ask("addNote", { note }).catch(
        logged(link, `Failed to add note for word "${word}" to deck "${deckName}" at ${address}:`),
      );
      return textAt(reply, "error");
    };
    let refusal = await add();
    // Each of Anki's profiles has models of its own, and while none is open, nothing can be made.
    if (refusal.includes("model was not found")) {
      // The remembered name may stem from another profile, so the model is provided here
      // regardless of it, and the card is tried once more, not in a loop.
      await provideModel();
      refusal = await add();
    }
    if (refusal) link.log(`addNote returned an error for word "${word}" in deck "${deckName}":`, refusal);
    // Since allowDuplicate is false, Anki refuses a word that it already has. That counts as
    // arrived, because the card is there, though the refusal is still logged.
    return !refusal || refusal.includes("duplicate");
  },
};

function linkFor(record: ServiceRecord) {
  const { host, port, apiKey } = record;
  const typed = withoutTrailingSlash(host || "127.0.0.1");
  const server = /^\w+:\/\//.test(typed) ? typed : `http://${typed}`;
  const address = /:\d+$/.test(server) ? server : `${server}:${port?.trim() || "8765"}`;
  const link = new ServiceLink(anki.name, record, address);
  // Each action is a POST to the same address, told apart by the body. The key is left out when
  // none is set.
  const ask = (action: string, params: object) =>
    bodyOf(link.call("POST", "", { action, version: 6, params, ...(apiKey && { key: apiKey }) }));
  return { link, address, ask };
}
