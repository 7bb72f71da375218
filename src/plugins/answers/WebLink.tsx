// A link in an answer. Only web addresses become links, and only a tap opens them.

import type { ReactNode } from "react";
import { Linking, type StyleProp, Text, type TextStyle } from "react-native";
import { linkKeys } from "@/device/screen/keys";

export const isWebAddress = (address: string): boolean => /^https?:\/\/\S+$/i.test(address);

export function WebLink(props: { href: string; style?: StyleProp<TextStyle>; children: ReactNode }) {
  const { href, style, children } = props;
  if (!isWebAddress(href)) return children;
  const open = () =>
    Linking.openURL(href).catch((error) => console.error("The link could not be opened", error));
  return (
    <Text role="link" {...linkKeys} onPress={open} style={[{ textDecorationLine: "underline" }, style]}>
      {children}
    </Text>
  );
}
