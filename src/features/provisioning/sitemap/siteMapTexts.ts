import english from "#locales/en/SiteMap.json" with { type: "json" };
import { PackageTexts, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** What the maps of sites say. */
export const siteMapTexts = new PackageTexts("SiteMap", english);

/** Translates these texts in a component. */
export const useSiteMapTranslation = () => usePackageTexts(siteMapTexts);
