import english from "#locales/en/MarkupTools.json" with { type: "json" };
import { PackageTexts, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

const markupTexts = new PackageTexts("MarkupTools", english);

/** Translates the texts of markup in a component. */
export const useMarkupTranslation = () => usePackageTexts(markupTexts);
