import english from "#locales/en/PropertyGrid.json" with { type: "json" };
import { PackageTexts, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** The texts of the panel of properties. */
export const PropertyGridManager = new PackageTexts("PropertyGrid", english);

/** Translates these texts in a component. */
export const usePropertyGridTranslation = () => usePackageTexts(PropertyGridManager);
