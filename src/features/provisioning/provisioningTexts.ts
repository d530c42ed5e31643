import { daxelSubClass } from "#clients/provisioning/provisioningRecords.ts";
import english from "#locales/en/Provisioning.json" with { type: "json" };
import type { TranslationOptions } from "#localization/Localization.ts";
import { PackageTexts, type TextKey } from "#ui/kit/foundation/PackageTexts.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";

/** The texts of new projects, their settings and their sites. */
export const provisioningTexts = new PackageTexts("Provisioning", english);

export type ProvisioningTextKey = TextKey<typeof english>;

/** Returns a text in the user's language. `count` chooses between singular and plural. */
export const text = provisioningTexts.translate;

/** The texts that name a project, which is an asset or a facility if its class says so. */
type ProjectTextKey = TextKey<typeof english.asset>;

/** Returns a text about a project or asset of this class. */
export function textAbout(
  subClass: string | null | undefined,
  key: ProjectTextKey,
  values?: TranslationOptions,
): string {
  const isAsset = subClass === daxelSubClass.ASSET || subClass === daxelSubClass.FACILITY;
  return text(isAsset ? `asset.${key}` : key, values);
}

/**
 * Returns the language for dates, lists and names of countries among these texts. Some languages have these texts, but not
 * those of the other screens.
 */
export function getProvisioningLocale(): string | undefined {
  const own = document.documentElement.lang;
  return own.startsWith(text("locale")) ? own : getTextLocale();
}
