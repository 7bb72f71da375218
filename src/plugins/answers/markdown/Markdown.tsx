// An answer in markdown. The code that reads it is loaded when the first one is drawn, with or without text.

import { lazy, Suspense } from "react";
import { Boundary } from "@/components/base/Boundary";
import { Text } from "@/components/base/Text";

export interface MarkdownProps {
  text: string;
  /** More will follow. */
  isGrowing?: boolean;
}

const Plain = ({ text }: MarkdownProps) => <Text style={{ fontSize: 16 }}>{text}</Text>;

const MarkdownView = lazy<React.ComponentType<MarkdownProps>>(() =>
  import("./MarkdownView").then(
    (loaded) => ({ default: loaded.MarkdownView }),
    () => ({ default: Plain }),
  ),
);

export function Markdown(props: MarkdownProps) {
  return (
    <Boundary of={props.text} instead={<Plain {...props} />}>
      <Suspense>
        <MarkdownView {...props} />
      </Suspense>
    </Boundary>
  );
}
