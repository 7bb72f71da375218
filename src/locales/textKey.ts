import type english from "./en.json";
import type englishExtra from "./extra/en.json";

/** Names that stand in a list of texts and are the same in all languages. */
type Name = "Google" | "Microsoft" | "Github" | "Apple";

/** A text of the interface, in English. The compiler refuses one that the catalogues lack. */
export type TextKey = keyof typeof english | keyof typeof englishExtra | Name;

/** What an entry is called: a text of the interface or, with `isOwnName`, a name that is the same in all languages. */
export type Labelled = { label: TextKey; isOwnName?: false } | { label: string; isOwnName: true };
