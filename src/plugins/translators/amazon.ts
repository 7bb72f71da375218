// Amazon Translate.

import { textAt } from "@/kit/util/dig";
import { awsRequest } from "../awsRequest";
import { FAILED, type Translator } from "./translator";

export const amazon: Translator = async ({ text, from, to, config, send }) => {
  const { status, data } = await send(
    awsRequest("translate", config, {
      path: "/",
      headers: {
        "Content-Type": "application/x-amz-json-1.1",
        "X-Amz-Target": "AWSShineFrontendService_20170701.TranslateText",
      },
      content: { Text: text, SourceLanguageCode: from || "auto", TargetLanguageCode: to },
    }),
  );
  return status === 200 ? textAt(data, "TranslatedText") : FAILED;
};
