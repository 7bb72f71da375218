// The models that a provider offers.

import type { PickerItem } from "@/components/sheets/SearchablePickerSheet";
import { AiProviderList } from "@/kit/config/aiProviders";
import { dig, textAt } from "@/kit/util/dig";
import { isLocalAddress, withoutTrailingSlash } from "@/kit/util/serverAddress";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { explainFailure } from "@/services/explainFailure";
import { toast } from "@/services/toast";
import { type AiModel, type AiModelRecord, modelUrl, readModel, serverName } from "../answers/aiModels";
import { httpClient, strictClient } from "../serviceHttp";

/**
 * Undefined for an unknown id, which the callers have to allow for.
 */
export const providerOf = (providerId: string) => AiProviderList.find(({ id }) => id === providerId);

/**
 * No key is needed if either the typed address or the provider's usual one is local. A provider
 * that normally runs on the user's own device thus needs none at a public address either.
 */
export const needsKey = ({ providerId, endpoint }: Pick<AiModel, "providerId" | "endpoint">): boolean =>
  !isLocalAddress(endpoint) && !isLocalAddress(providerOf(providerId)?.defaultEndpoint);

/**
 * A record that gives no readable model counts as not lacking a key.
 */
export async function lacksKey(record: AiModelRecord): Promise<boolean> {
  const model = await readModel(record);
  return !!model && !model.apiKey && needsKey(model);
}

/** By name. None after a failure, which has been shown. */
export async function handleFetchModels(
  form: Pick<AiModel, "providerId" | "endpoint" | "apiKey">,
): Promise<PickerItem[]> {
  const { apiKey, endpoint } = form;
  const provider = providerOf(form.providerId);
  if (!provider?.modelsEndpoint) {
    return refuse("This provider does not support fetching model list, please fill in manually");
  }
  // Checked before any request is made, so a missing key is reported at once.
  if (!apiKey && needsKey(form)) return refuse("Please enter API Key first");
  // A key is for the server in the form, which need not be the provider's usual one.
  const isUsual = !endpoint || withoutTrailingSlash(endpoint) === provider.defaultEndpoint;
  // An empty endpoint, or the usual one with or without a slash at its end, leads to the
  // provider's own list address. For any other, the address is built from the form.
  const url = isUsual ? provider.modelsEndpoint : modelUrl(form, "/models");
  const headers = provider.authType
    ? { "x-api-key": apiKey, "anthropic-version": "2023-06-01" }
    : { Authorization: `Bearer ${apiKey}` };
  try {
    // Without a key no login header is sent at all, as it would otherwise be a bearer header with
    // nothing in it.
    const { data } = await strictClient(httpClient, { apiKey })({ url, headers: apiKey ? headers : {} });
    const models = modelsIn(data);
    if (models.length === 0) {
      return refuse("No models found", "You can add models manually by selecting the custom model");
    }
    toast.success(`${i18n.t("Fetched models")}: ${models.length}`);
    return models;
  } catch (error) {
    console.error("Error fetching models:", error);
    // The text names the server that was asked. The result is empty as after a refusal, so the
    // caller needs only the length.
    toast.error(explainFailure(serverName(form), error));
    return [];
  }
}

function modelsIn(reply: unknown): PickerItem[] {
  // Takes the first of the three properties that is there, or else the answer itself. `??` passes
  // over only null and undefined, so `{ models: [] }` is a valid empty list, while `{ other: 1 }`
  // falls through to the object itself and throws.
  const entries = dig(reply, "data") ?? dig(reply, "models") ?? dig(reply, "results") ?? reply;
  if (!Array.isArray(entries)) throw new Error("The answer holds no models");
  return entries
    .map((entry) => {
      // The first of the names that holds a text that is not empty. An entry `{ model: "m1", name:
      // "Fast" }` gets the id "m1", the label "Fast" and "m1" as its second line. Entries without
      // any id are dropped below.
      const first = (...names: string[]) => names.map((name) => textAt(entry, name)).find(Boolean) ?? "";
      const id = first("id", "model", "name");
      const label = first("id", "display_name", "name", "model");
      return { id, label, subLabel: id === label ? undefined : id };
    })
    .filter(({ id }) => id)
    .sort((one, other) => one.label.localeCompare(other.label));
}

/**
 * Shows each reason as a toast of its own and gives the empty list, so that callers can refuse in
 * a single return.
 */
function refuse(...reasons: TextKey[]): PickerItem[] {
  for (const reason of reasons) toast.error(i18n.t(reason));
  return [];
}
