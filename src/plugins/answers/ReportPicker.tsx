// Reports a bad answer to the makers, with a reason that the user picks.

import { PickerSheet } from "@/components/sheets/PickerSheet";
import { REPORT_REASONS } from "@/kit/config/reportReasons";
import { textAt } from "@/kit/util/dig";
import { useT } from "@/locales/i18n";
import { llmReport } from "@/services/account/publicServer";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";

export interface ReportTarget {
  question: string;
  answer: string;
}

export function ReportPicker({ target, onClose }: { target: ReportTarget; onClose: () => void }) {
  const t = useT();
  // Runs when a reason is picked. Both toasts carry the same id, so that the final message belongs
  // to the waiting one.
  const send = async (reason: string) => {
    const id = toast.loading(t("Please wait..."), { id: "report-feedback" });
    // The store is read at the moment of sending, without subscribing the sheet to it. Without a
    // creation time the user is called "anonymous".
    const user = textAt(useManagerStore.getState().userInfo, "time_created") || "anonymous";
    await llmReport({ ...target, reason, user_id: user }).catch((error) =>
      console.warn("The report was not sent", error),
    );
    toast.success(t("Thank you for your feedback"), { id });
  };
  // The value is the translated text as well, so the report carries the reason in the language of
  // the interface.
  const rows = REPORT_REASONS.map((reason) => ({ value: t(reason), label: t(reason) }));
  return <PickerSheet title={t("Report reason")} rows={rows} current="" onPick={send} onClose={onClose} />;
}
