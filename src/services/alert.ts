// A message that stays over the screen until the user has seen it. The root of the app shows it.

import { create } from "zustand";

export interface Alert {
  title: string;
  message: string;
  dismiss: () => void;
}

/** The first one is shown. */
export const useAlerts = create<readonly Alert[]>(() => []);

/** Done when the user has dismissed it. */
export function showAlert(title: string, message: string): Promise<void> {
  return new Promise((resolve) => {
    const alert: Alert = {
      title,
      message,
      dismiss() {
        useAlerts.setState((alerts) => alerts.filter((other) => other !== alert), true);
        resolve();
      },
    };
    useAlerts.setState((alerts) => [...alerts, alert], true);
  });
}
