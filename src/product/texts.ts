import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type english from "#locales/en/Workspace.json";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import type { TranslationOptions } from "#localization/Localization.ts";
import type { ReadNamespace } from "#localization/NamespaceLoader.ts";
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";
import { setTextLanguage } from "#ui/kit/foundation/textLocale.ts";

const namespace = "Workspace";
/** The texts of controls and panels that are seen at once. Their code has the English ones. */
const packages = ["UiFramework", "UiComponents", "TreeWidget", "PropertyGrid", "ViewDisplaySettings"];

/** Loads the texts of the page's screens. Call it before the first screen is drawn. */
export async function loadTexts(language: string, readNamespace: ReadNamespace): Promise<void> {
  const localization = new DaxelLumaroLocalization(readNamespace, {
    lng: language,
    // React writes texts as texts, not as markup.
    interpolation: { escapeValue: false },
  });
  // Without its texts a screen shows their keys, which is better than no screen.
  await localization
    .initialize([namespace, "Home", "Changes", ...(/^en\b/.test(language) ? [] : packages)])
    .then(() => setTextLanguage(localization.textLanguage ?? "en"))
    .catch(UnexpectedErrors.handle);
  DaxelLumaroLocalization.instance = localization;
}

/** Returns a text of the page's screens in the user's language. `count` chooses between singular and plural. */
export function text(key: TextKey<typeof english>, options?: TranslationOptions): string {
  return DaxelLumaroLocalization.translate(`${namespace}:${key}`, options);
}
