/** A file to import, as an import source passes it to the add-book sheet. */
export interface AddBookConfig {
  /** The file name with its extension. */
  bookName: string;
  /** The file's extension in lower case. */
  extension: string;
  md5: string;
  size: number;
  path: string;
  /** For TXT files: the regular expression that matches chapter headings. */
  parserRegex: string;
}
