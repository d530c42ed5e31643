import english from "#locales/en/PresentationComponents.json" with { type: "json" };
import { PackageTexts, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** What the components say that show content of models. */
export const presentationTexts = new PackageTexts("PresentationComponents", english);

/** Translates these texts in a component. */
export const usePresentationTranslation = () => usePackageTexts(presentationTexts);
