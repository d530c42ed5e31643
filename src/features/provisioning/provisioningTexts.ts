import english from "#locales/en/Provisioning.json" with { type: "json" };
import { PackageTexts, type TextKey } from "#ui/kit/foundation/PackageTexts.ts";

/** The texts of new projects, their settings and their sites. */
export const provisioningTexts = new PackageTexts("Provisioning", english);

export type ProvisioningTextKey = TextKey<typeof english>;

/** Returns a text in the user's language. `count` chooses between singular and plural. */
export const text = provisioningTexts.translate;
