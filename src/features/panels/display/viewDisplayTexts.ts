import english from "#locales/en/ViewDisplaySettings.json" with { type: "json" };
import { PackageTexts, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** The texts of the display settings. Hosts initialize them when they start. */
export const ViewDisplaySettingsManager = new PackageTexts("ViewDisplaySettings", english);

/** Translates these texts in a component. */
export const useViewDisplayTranslation = () => usePackageTexts(ViewDisplaySettingsManager);
