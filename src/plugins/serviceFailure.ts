import { explainFailure } from "@/services/explainFailure";
import { getBuiltinPluginDefinition } from "./catalogue";

/** Explains in the user's language why a request to this plugin's service failed. */
export const getPluginRequestError = (key: string, error: unknown): string =>
  explainFailure(getBuiltinPluginDefinition(key)?.displayName ?? key, error);
