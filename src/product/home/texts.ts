import type english from "#locales/en/Home.json";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { TranslationOptions } from "#localization/Localization.ts";
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";

/** Returns a text of the home screens in the user's language. `count` chooses between singular and plural. */
export function text(key: TextKey<typeof english>, options?: TranslationOptions): string {
  return DaxelLumaroLocalization.translate(`Home:${key}`, options);
}
