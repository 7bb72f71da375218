/** What an import source hands to the add-book sheet. */
export interface AddBookConfig {
  /** The file's name, with its extension. */
  bookName: string;
  /** In lower case. */
  extension: string;
  md5: string;
  size: number;
  path: string;
  /** The pattern of a chapter's heading, for plain texts. */
  parserRegex: string;
}
