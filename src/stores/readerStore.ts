// What the readers, their panels and sheets share while a book is open. Nothing is kept here for good: fetch actions
// read the settings into the store, and whoever changes a setting calls the matching one.

import { create } from "zustand";
import { ConfigService } from "@/kit/configService";

const reader = (key: string) => ConfigService.getReaderConfig(key) || "";
const wholeNumber = (key: string, standard: number) => {
  const value = Number.parseInt(reader(key), 10);
  return Number.isNaN(value) ? standard : value;
};

const readers = {
  textColor: () => reader("textColor"),
  backgroundColor: () => reader("backgroundColor"),
  backgroundImage: () => reader("backgroundImage"),
  mobileMargin: () => wholeNumber("mobileMargin", 0),
  footerMargin: () => wholeNumber("footerMargin", 20),
};

type Mirrored = { [Field in keyof typeof readers]: ReturnType<(typeof readers)[Field]> };

const fetcher =
  <Field extends keyof Mirrored>(field: Field) =>
  (): void =>
    useReaderStore.setState({ [field]: readers[field]() } as Pick<Mirrored, Field>);

const actions = {
  fetchTextColor: fetcher("textColor"),
  fetchBackgroundColor: fetcher("backgroundColor"),
  fetchBackgroundImage: fetcher("backgroundImage"),
  fetchMobileMargin: fetcher("mobileMargin"),
  fetchFooterMargin: fetcher("footerMargin"),
};

export const useReaderStore = create<Mirrored & typeof actions>()(() => ({
  textColor: readers.textColor(),
  backgroundColor: readers.backgroundColor(),
  backgroundImage: readers.backgroundImage(),
  mobileMargin: readers.mobileMargin(),
  footerMargin: readers.footerMargin(),
  ...actions,
}));
