// The pressable area of a book's row or card: a tap opens the book, a long press its details.

import type { ReactNode } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { secondaryPress } from "@/device/screen/secondaryPress";
import type { Book } from "@/kit/records/records";
import { Touchable } from "../base/Touchable";
import { openBook, showBookDetails } from "./openBook";

interface BookButtonProps {
  book: Book;
  style: StyleProp<ViewStyle>;
  children: ReactNode;
}

export function BookButton({ book, style, children }: BookButtonProps) {
  const showDetails = () => showBookDetails(book);
  return (
    <Touchable
      {...secondaryPress(showDetails)}
      aria-label={book.author ? `${book.name}, ${book.author}` : book.name}
      onPress={() => openBook(book)}
      onLongPress={showDetails}
      style={style}
    >
      {children}
    </Touchable>
  );
}
