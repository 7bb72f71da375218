// An error boundary around the app's screens. It reports a render error and then throws it again for the next boundary,
// which shows it.

import { Component, type ComponentType, type ReactNode } from "react";
import { reportCrash } from "@/services/app/crashReport";

interface State {
  error?: unknown;
  isReported: boolean;
}

class CrashReportRoot extends Component<{ children: ReactNode }, State> {
  override state: State = { isReported: false };

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { error };
  }

  override componentDidCatch(error: unknown): void {
    reportCrash(error);
    this.setState({ isReported: true });
  }

  override render(): ReactNode {
    const { error, isReported } = this.state;
    if (isReported) throw error;
    return error === undefined ? this.props.children : null;
  }
}

export function withCrashReport<Props extends object>(Root: ComponentType<Props>): ComponentType<Props> {
  return function ReportedRoot(props: Props) {
    return (
      <CrashReportRoot>
        <Root {...props} />
      </CrashReportRoot>
    );
  };
}
