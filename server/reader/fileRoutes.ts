// The reader's services that make or take files: speech, text recognition, mail to a Kindle, fonts.

import { readdir } from "node:fs/promises";
import { join } from "node:path";
import * as v from "valibot";
import { sessionOf } from "../accounts/sessions";
import { MB, notSetUp, Refusal, type Routes, textUpTo } from "../base/api";
import { countToLimit } from "../base/limits";
import { isEmail } from "../base/mail";
import type { Parts } from "../base/parts";
import { listVoices, recognise, speak } from "./programs";

/**
 * Takes 1.5 as well as "1.5". Null or a missing value becomes 1, and text such as "fast" turns
 * into NaN, which `finite` refuses.
 */
const factor = v.nullish(v.pipe(v.union([v.number(), v.string()]), v.transform(Number), v.finite()), 1);
const name = v.nullish(textUpTo(100), "");
const speech = v.object({ text: textUpTo(5000), language: name, voice: name, speed: factor, pitch: factor });

export function fileRoutes(parts: Parts): Routes {
  return {
    async "public/reader/get_voices"() {
      return { voices: await listVoices() };
    },

    async "pro/reader/get_tts_audio"(call) {
      sessionOf(parts, call);
      const sound = await speak(await call.json(speech), call.gone);
      return { audio_base64: `data:audio/wav;base64,${sound.toString("base64")}` };
    },

    async "pro/reader/get_ocr_result"(call) {
      // The turn is taken before the body is read, so waiting uploads do not fill the memory.
      await parts.turns.take(call, sessionOf(parts, call).account, call.size);
      // Base64 spends four characters on three bytes, so 28 MB of JSON carry a picture of about 21
      // MB, close to the 20 MB of the form in v2.
      const { image_base64 } = await call.json(v.object({ image_base64: v.string() }), 28 * MB);
      // Drops the head of a data URL. Without a comma `indexOf` gives -1, so the slice starts at 0
      // and keeps the whole text.
      const picture = Buffer.from(image_base64.slice(image_base64.indexOf(",") + 1), "base64");
      return { text: await recognise(picture, call.gone) };
    },

    async "pro/reader/get_ocr_result_v2"(call) {
      await parts.turns.take(call, sessionOf(parts, call).account, call.size);
      return { text: await recognise((await call.form(20 * MB)).file, call.gone) };
    },

    async "pro/reader/send_to_kindle"(call) {
      const { account } = sessionOf(parts, call);
      await parts.turns.take(call, account, call.size);
      // Read first: a sender who is cut off in the middle would not hear the reason.
      const { file, field } = await call.form(25 * MB);
      if (!parts.mailer) throw notSetUp("No email service is set up on this server.");
      const to = field("email").trim();
      if (!isEmail(to) || !/@(free\.)?kindle\.(com|cn)$/i.test(to)) {
        throw new Refusal(
          400,
          "Please enter a valid Kindle push email ending with @kindle.com or @kindle.cn",
        );
      }
      // Counted after the checks, so a mistyped address costs nothing, but before sending, so a
      // mail that fails counts too.
      countToLimit(parts, "kindleMails", account);
      // Slashes and control characters become spaces. The last 200 characters are kept rather than
      // the first, which saves the file extension; an empty name becomes "book".
      const filename =
        field("file_name")
          .replace(/[\p{Cc}/\\]/gu, " ")
          .slice(-200) || "book";
      const attachments = [{ filename, content: file }];
      await parts.mailer({ to, subject: filename, text: "Sent from Veldo Reader.", attachments });
    },

    async "pro/reader/get_google_font"(call) {
      sessionOf(parts, call);
      // The body is a bare JSON string, not an object.
      const family = await call.json(v.pipe(textUpTo(100), v.nonEmpty()));
      // A fonts folder that does not exist yet counts as empty and leads to the 404 below.
      const all = await readdir(join(parts.folder, "files", "fonts"), { recursive: true }).catch(() => []);
      const plain = (text: string) => text.toLowerCase().replace(/[\s_-]/g, "");
      // Compared without case, spaces, hyphens and underscores: "Open Sans" finds
      // OpenSans_400Regular.ttf. Paths that merely contain the name match too, so "Noto Sans" also
      // brings NotoSansSC.
      const files = all.filter((file) => /\.[ot]tf$/i.test(file) && plain(file).includes(plain(family)));
      if (files.length === 0) throw new Refusal(404, "This file is not on the server.");
      // Windows lists paths with backslashes, which a URL needs as slashes.
      return { family, files: files.map((file) => `/fonts/${file.replaceAll("\\", "/")}`) };
    },
  };
}
