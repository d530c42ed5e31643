import type { CopyConfiguration } from "#clients/provisioning/provisioningRecords.ts";
import { type ProvisioningTextKey, text } from "#features/provisioning/provisioningTexts.ts";
import english from "#locales/en/Provisioning.json" with { type: "json" };

/** Returns the name of a template's part. Those that services have added stay as they name them. */
export function getConfigurationName({ id, name }: Pick<CopyConfiguration, "id" | "name">): string {
  const isKnown = Object.hasOwn(english.copyConfigs, id);
  return isKnown ? text(`copyConfigs.${id}` as ProvisioningTextKey) : removeCopyPrefix(name);
}

/** Removes the prefix "copy", which the heading says already: "Copy Forms" becomes "Forms". */
function removeCopyPrefix(label: string): string {
  return label.replace(/^Copy /, "");
}
