// A dictionary entry as a flash card's markup, and as plain text to pass on.

import { escapeUTF8 as safe } from "entities/escape";
import { Marked } from "marked";
import type { DictionaryEntry } from "@/kit/account/readerReplies";
import { i18n } from "@/locales/i18n";

/**
 * Turns a dictionary entry or a model's answer into HTML for flash cards, and an entry into plain
 * text for sharing. Entry texts are escaped before they enter the markup, and absent parts become
 * empty strings that vanish when everything is joined. Repeated word forms are dropped with the
 * first one kept, so "went", "went", "gone" reads "went, gone".
 */
export const formsOf = ({ form }: DictionaryEntry): string => [...new Set(form)].join(", ");

export function entryMarkup(entry: DictionaryEntry): string {
  const { pronunciation, audio, form, meaning, comparison } = entry;
  const heading = (text: string) => `<p class="dict-word-type">[${safe(text)}]</p>`;
  const player = `<audio controls preload="auto" class="audio-player" controlsList="nodownload noplaybackrate"><source src="${safe(audio)}" type="audio/mpeg"></audio>`;
  return [
    heading(i18n.t("Pronunciation")) + safe(pronunciation),
    audio && `<div class="audio-container">${player}</div>`,
    form.length > 0 ? heading(i18n.t("Inflection")) + safe(formsOf(entry)) : "",
    ...meaning.map(({ type, definition, examples }) => {
      const shown = examples.map(
        ({ sentence, translation }) => `<p>${safe(sentence)}</p><p>${safe(translation)}</p>`,
      );
      const sense = `<div style="font-weight: bold">${safe(definition)}</div>`;
      // The separator closes one block and opens the next: two examples fill two blocks, and no
      // examples leave a single empty one.
      return `${type && `<p>${heading(type)}`}${sense}<div>${shown.join("</div><div>")}</div></p>`;
    }),
    comparison.length > 0 ? heading(i18n.t("Word comparison")) : "",
    ...comparison.map(
      (near) => `<p class="dict-learn-more">${safe(near.word_to_compare)}: </p>${safe(near.analysis)}`,
    ),
  ].join("");
}

/** For flash cards, which would run an answer's scripts: its own markup is text, and its links lead nowhere. */
const cardMarkdown = new Marked({
  breaks: true,
  renderer: {
    html: ({ text }) => safe(text),
    // Rendering the link's inner tokens keeps formatting such as bold. It has to be a method,
    // because an arrow function would have no parser on "this".
    link({ tokens }) {
      return this.parser.parseInline(tokens);
    },
    // Leaves just the image's alternative text, so a card loads no picture from an answer.
    image: ({ text }) => safe(text),
  },
});

export const answerMarkup = (answer = ""): string => cardMarkdown.parse(answer, { async: false });

export function entryText({ word, pronunciation, meaning }: DictionaryEntry): string {
  const { t } = i18n;
  const meanings = meaning.map(({ type, definition, examples }) => {
    // Numbering starts at 1 again for each meaning. An example without a translation takes one
    // line, one with a translation takes two.
    const lines = examples.map(
      ({ sentence, translation }, at) => `${at + 1}. ${sentence}\n${translation && `   ${translation}\n`}`,
    );
    const sense = `${type && `[${type}] `}${definition && `${definition}\n`}`;
    return `${sense}${lines.length > 0 ? `${t("Examples")}:\n` : ""}${lines.join("")}\n`;
  });
  const sound = pronunciation && `${t("Pronunciation")}: ${pronunciation}\n`;
  // The trim removes the blank lines that the last meaning leaves at the end.
  return `${t("Word")}: ${word}\n${sound}\n${t("Meanings")}:\n${meanings.join("")}`.trim();
}
