// Tells the platform in which language the texts inside are: it chooses letter forms by it, reads them aloud in it, and
// lets lines and rows run from the right where the language does.

import { type ReactNode, useLayoutEffect } from "react";
import { StyleSheet, View } from "react-native";

/** `tag`: such as "en" or "zh-Hant". */
export function LanguageFrame({ tag, isFromRight, children }: LanguageFrameProps) {
  useLayoutEffect(() => {
    // For what is drawn over the page and not inside of it.
    document.documentElement.lang = tag;
    document.documentElement.dir = isFromRight ? "rtl" : "ltr";
  }, [tag, isFromRight]);
  return (
    <View {...{ lang: tag }} style={styles.frame}>
      {children}
    </View>
  );
}

interface LanguageFrameProps {
  tag: string;
  isFromRight: boolean;
  children: ReactNode;
}

const styles = StyleSheet.create({ frame: { flex: 1 } });
