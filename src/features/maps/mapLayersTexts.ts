import english from "#locales/en/mapLayersFormats.json" with { type: "json" };
import { PackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** The texts of map layers and their tools. */
export const mapLayersTexts = new PackageTexts("mapLayersFormats", english);
