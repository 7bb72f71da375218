import { explainFailure } from "@/services/explainFailure";
import { getBuiltinPluginDefinition } from "./catalogue";

/** Tells in the user's language why the service with this key did not do what it was asked. */
export const getPluginRequestError = (key: string, error: unknown): string =>
  explainFailure(getBuiltinPluginDefinition(key)?.displayName ?? key, error);
