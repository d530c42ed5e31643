import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { text } from "#features/provisioning/provisioningTexts.ts";
import { getField, type ProjectFormErrors } from "./projectForm.ts";

/** Returns what a service says of single fields, for each of them. Empty when it says nothing of any. */
export function describeRefusal(error: unknown): ProjectFormErrors {
  if (!(error instanceof CorvaneRequestError) || !Array.isArray(error.errorBody?.details)) return {};
  const isConflict = error.status === 409;
  const entries = error.errorBody.details.filter(isRecord).flatMap(({ target }) => {
    const field = getField(String(target));
    const taken = { name: "validation.displayNameTaken", number: "validation.numberTaken" } as const;
    const key = isConflict && (field === "name" || field === "number") ? taken[field] : "validation.refused";
    return field ? [[field, text(key)]] : [];
  });
  return Object.fromEntries(entries);
}

/** Returns what happened, without the name of the error. */
export function getReason(error: unknown): string {
  return (error instanceof Error && error.message) || CorvaneError.getErrorMessage(error);
}
