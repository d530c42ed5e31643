import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { TranslationOptions } from "#localization/Localization.ts";

/** Returns a text about the exchange of changes, in the user's language. */
export function text(key: string, options?: TranslationOptions): string {
  return DaxelLumaroLocalization.translate(`Changes:${key}`, options);
}
