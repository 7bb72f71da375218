import { Reader, type ReaderProps } from "@/reader/Reader";

// What read-aloud and the plugins bring to an open book.
const sheets: ReaderProps["sheets"] = {};
const companions: ReaderProps["companions"] = {};
const floatingButtons: ReaderProps["floatingButtons"] = {};

export default function ReaderScreen() {
  return <Reader {...{ sheets, companions, floatingButtons }} />;
}
