import type english from "#locales/en/Changes.json";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { TranslationOptions } from "#localization/Localization.ts";
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";

/** Returns a text about the exchange of changes, in the user's language. */
export function text(key: TextKey<typeof english>, options?: TranslationOptions): string {
  return DaxelLumaroLocalization.translate(`Changes:${key}`, options);
}
