// Amazon Translate.

import { awsRequest } from "../awsRequest";
import { type Translator, translationAt } from "./translator";

/**
 * Only the source falls back to "auto"; an empty target goes out as it is. The headers name the
 * operation, since the path is just "/".
 */
export const amazon: Translator = async ({ text, from, to, config, send }) => {
  const { data } = await send(
    awsRequest("translate", config, {
      path: "/",
      headers: {
        "Content-Type": "application/x-amz-json-1.1",
        "X-Amz-Target": "AWSShineFrontendService_20170701.TranslateText",
      },
      content: { Text: text, SourceLanguageCode: from || "auto", TargetLanguageCode: to },
    }),
  );
  return translationAt(data, "TranslatedText");
};
