// Mail through the SMTP service of the settings.

import { createTransport } from "nodemailer";
import { Refusal } from "./api";
import type { Settings } from "./settings";

export interface Mail {
  to: string;
  subject: string;
  text: string;
  attachments?: { filename: string; content: Buffer }[];
}

export type Mailer = (mail: Mail) => Promise<void>;

/** One mailbox, without the characters that would make a list, a name or a comment of it. */
export const isEmail = (text: string): boolean =>
  text.length <= 254 && /^[\p{L}\p{N}.!#$%&'*+/=?^_`{|}~-]+@[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)+$/u.test(text);

export function makeMailer({ smtp }: Settings, print: (line: string) => void): Mailer | null {
  if (!smtp) return null;
  const limits = { connectionTimeout: 20_000, greetingTimeout: 20_000, socketTimeout: 90_000 };
  const transport = createTransport({
    url: smtp.url,
    ...limits,
    disableFileAccess: true,
    disableUrlAccess: true,
  });
  return async (mail) => {
    try {
      await transport.sendMail({ ...mail, from: smtp.from });
    } catch (error) {
      print(`A mail was not sent: ${error instanceof Error ? error.message : error}`);
      throw new Refusal(503, "The server's email service did not accept the message.");
    }
  };
}
