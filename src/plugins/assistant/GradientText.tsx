// A text whose colour runs through the assistant's pair for the app's theme, word by word.

import { Text as Span } from "react-native";
import { interpolateColor } from "react-native-reanimated";
import { Text, type TextProps } from "@/components/base/Text";
import { AiThemeColor } from "@/kit/config/aiAssistantLooks";
import { useManagerStore } from "@/stores/managerStore";

const pairs = new Map<string, readonly string[]>(Object.entries(AiThemeColor));

export function GradientText({ children, ...props }: TextProps & { children: string }) {
  const theme = useManagerStore((state) => state.theme);
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  if (isEinkMode || theme === "eink") return <Text {...props}>{children}</Text>;
  const pair = [...(pairs.get(theme) ?? AiThemeColor.default)];
  // Chinese and Japanese have no blanks, and go letter by letter.
  const words = children.match(/[\u3000-\u9FFF]|[^\s\u3000-\u9FFF]+\s*|\s+/g) ?? [];
  return (
    <Text {...props}>
      {words.map((word, place) => (
        <Span key={String(place)} style={{ color: interpolateColor(place + 0.5, [0, words.length], pair) }}>
          {word}
        </Span>
      ))}
    </Text>
  );
}
