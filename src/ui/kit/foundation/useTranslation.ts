import { englishTexts, type KitTextKey } from "./englishTexts.ts";
import { UiCore } from "./UiCore.ts";
import { usePackageTranslation } from "./usePackageTranslation.ts";

const fallback = (key: string) => (UiCore.initialized ? UiCore.translate(key) : undefined);

/** Translates the kit's own texts. */
export function useTranslation(): { readonly translate: (key: KitTextKey) => string } {
  return usePackageTranslation({ namespace: UiCore.localizationNamespace, fallback, defaults: englishTexts });
}
