// Keeps an error in drawing in its own corner. What is drawn comes from books, drives and servers, too, and one record
// or message that nobody expected must not take the whole app with it.

import { Component, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { reportCrash } from "@/services/app/crashReport";
import { Button } from "./Button";
import { ScreenHeader } from "./ScreenHeader";
import { Text } from "./Text";

interface BoundaryProps {
  children: ReactNode;
  /** A whole screen, which people have to be able to leave. */
  isScreen?: boolean;
  /** Takes the place of what failed, instead of a message. */
  instead?: ReactNode;
  /** What is drawn: something else gets a chance of its own. */
  of?: unknown;
}

export class Boundary extends Component<BoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError(): { hasFailed: boolean } {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    console.error(error, "a part of the screen could not be drawn");
    reportCrash(error);
  }

  override componentDidUpdate({ of }: BoundaryProps): void {
    if (this.state.hasFailed && of !== this.props.of) this.tryAgain();
  }

  private readonly tryAgain = () => this.setState({ hasFailed: false });

  override render(): ReactNode {
    const { children, isScreen, instead = <Failure onRetry={this.tryAgain} /> } = this.props;
    if (!this.state.hasFailed) return children;
    return (
      <>
        {isScreen && <ScreenHeader title="" />}
        {instead}
      </>
    );
  }
}

function Failure({ onRetry }: { onRetry: () => void }) {
  const t = useT();
  return (
    <View style={styles.failure}>
      <Text style={styles.text}>{t("This can't be shown")}</Text>
      <Button label={t("Try again")} onPress={onRetry} />
    </View>
  );
}

const styles = StyleSheet.create({
  failure: { flexShrink: 1, alignItems: "center", justifyContent: "center", padding: 12, gap: 4 },
  text: { textAlign: "center" },
});
