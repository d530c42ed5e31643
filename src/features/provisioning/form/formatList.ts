import { getProvisioningLocale } from "#features/provisioning/provisioningTexts.ts";

/** Joins names as people do: "A, B and C". */
export function formatList(items: readonly string[]): string {
  return new Intl.ListFormat(getProvisioningLocale()).format(items);
}
