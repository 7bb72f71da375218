// Has the server send a code to an address, and keeps the user from asking again for a minute.

import { useEffect, useState } from "react";
import { i18n } from "@/locales/i18n";
import { showFailure } from "@/services/account/sessionClient";
import { getUserRequest } from "@/services/account/userApi";
import { toast } from "@/services/toast";

const PAUSE_SECONDS = 60;
const sending = { id: "send-code" };

/** Says so when the text is none. */
export function checkEmail(text: string): boolean {
  const isEmail = /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
  if (!isEmail) toast.error(i18n.t("Invalid email format"), { id: "email-format" });
  return isEmail;
}

export function useEmailCode() {
  const [isSending, setSending] = useState(false);
  /** One more than is shown at first: for that second the button goes on saying that it sends. */
  const [countdown, setCountdown] = useState(0);
  const [isInTerminal, setInTerminal] = useState(false);
  useEffect(() => {
    if (countdown === 0) return;
    const timer = setTimeout(() => setCountdown(countdown - 1), 1_000);
    return () => clearTimeout(timer);
  }, [countdown]);

  async function sendVerificationCode(email: string): Promise<void> {
    const { t, language } = i18n;
    if (!email.trim() || isSending || countdown > 0 || !checkEmail(email)) return;
    toast.loading(t("Sending verification code..."), sending);
    setSending(true);
    const reply = await getUserRequest().sendEmailCode({ email, lang: language });
    setSending(false);
    if (reply.code !== 200) return showFailure("Sending failed, error code", reply, sending);
    setCountdown(PAUSE_SECONDS + 1);
    const isPrinted = reply.data?.delivery === "terminal";
    setInTerminal(isPrinted);
    if (isPrinted) return toast.dismiss(sending.id);
    toast.success(t("Verification code sent"), sending);
    const hint =
      "If you didn't receive the verification code, please check the spam folder or use another email provider";
    toast.plain(t(hint), { duration: 5_000 });
  }

  return { isSending: isSending || countdown > PAUSE_SECONDS, countdown, isInTerminal, sendVerificationCode };
}
