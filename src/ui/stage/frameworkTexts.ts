import english from "#locales/en/UiFramework.json" with { type: "json" };
import { PackageTexts, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** What the screens, panels and bars of the framework say. */
export const frameworkTexts = new PackageTexts("UiFramework", english);

/** Translates the framework's texts in a component. */
export const useTranslation = () => usePackageTexts(frameworkTexts);
