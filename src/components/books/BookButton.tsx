// The whole of a book's row or card: a tap opens the book, a long press its details.

import type { ReactNode } from "react";
import { Pressable, type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import { secondaryPress } from "@/device/secondaryPress";
import type { Book } from "@/kit/records/records";
import { openBook, showBookDetails } from "./openBook";

interface BookButtonProps {
  book: Book;
  style: StyleProp<ViewStyle>;
  children: ReactNode;
}

export function BookButton({ book, style, children }: BookButtonProps) {
  const showDetails = () => showBookDetails(book);
  return (
    <Pressable
      {...secondaryPress(showDetails)}
      role="button"
      aria-label={book.author ? `${book.name}, ${book.author}` : book.name}
      onPress={() => openBook(book)}
      onLongPress={showDetails}
      style={({ pressed }) => [style, pressed && styles.pressed]}
    >
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({ pressed: { opacity: 0.72 } });
