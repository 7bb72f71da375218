import { toast } from "@/services/toast";
import type { InputEntry, InputValues } from "@/stores/managerStore";

/** Returns whether all required fields have a value, and shows a toast with the first missing one. */
export function checkParams(values: InputValues, inputs: readonly InputEntry[]): boolean {
  const missing = inputs.find((input) => input.required && !values[input.key]);
  if (missing) toast.error(missing.placeholder);
  return !missing;
}
