import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { TranslationOptions } from "#localization/Localization.ts";

/** Returns a text of the home screens in the user's language. `count` chooses between singular and plural. */
export function text(key: string, options?: TranslationOptions): string {
  return DaxelLumaroLocalization.translate(`Home:${key}`, options);
}
