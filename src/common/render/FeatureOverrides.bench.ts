/*
 * Times `FeatureOverrides.getAppearance` over a large feature table, beside a plain loop with
 * three `Map` lookups for each feature. `makeFeatures` fills the table and the overrides from the
 * same ids, and the maps get the same keys, so both loops meet the same features. Both add to one
 * counter, which keeps their results in use.
 */
import { test } from "vitest";
import { FeatureAppearance } from "./FeatureAppearance.ts";
import { FeatureOverrides } from "./FeatureOverrides.ts";
import { PackedFeature, PackedFeatureTable } from "./PackedFeatureTable.ts";

const count = 100_000;
const subCategories = 50;
/**
 * The upper word is 0x100: `idOf(0x20000)` gives "0x10000020000". Padding to eight digits keeps
 * `lower` within the lower word, so the ids match the pairs written to `data`.
 */
const idOf = (lower: number): string => `0x100${lower.toString(16).padStart(8, "0")}`;

/** 100,000 elements of a model, of which every third has an appearance of its own. */
function makeFeatures(): { table: PackedFeatureTable; overrides: FeatureOverrides } {
  // Three words for each feature, then two for each sub-category, which features refer to by
  // index.
  const data = new Uint32Array(count * 3 + subCategories * 2);
  const overrides = new FeatureOverrides();
  const red = FeatureAppearance.fromJSON({ rgb: { r: 255, g: 0, b: 0 } });
  const thick = FeatureAppearance.fromJSON({ weight: 5 });
  const faded = FeatureAppearance.fromJSON({ transparency: 0.8 });
  for (let i = 0; i < subCategories; i++) {
    data.set([0x100 + i, 0x100], count * 3 + i * 2);
    overrides.setVisibleSubCategories(idOf(0x100 + i));
    if (i % 2 === 0) overrides.override({ subCategoryId: idOf(0x100 + i), appearance: thick });
  }
  for (let i = 0; i < count; i++) {
    // 31 and 50 share no factor, so the indices run 0, 31, 12, 43 and on through all 50.
    // Neighbours differ in sub-category, so `getContext` can't reuse the last context and has to
    // search its map.
    data.set([0x20000 + i, 0x100, (i * 31) % subCategories], i * 3);
    if (i % 3 === 0) overrides.override({ elementId: idOf(0x20000 + i), appearance: red });
  }
  overrides.override({ modelId: "0x1", appearance: faded });
  return { table: new PackedFeatureTable(data, "0x1", count), overrides };
}

test("100,000 features under overrides", async ({ bench }) => {
  const { table, overrides } = makeFeatures();
  const feature = PackedFeature.create();
  const maps = [new Map<number, object>(), new Map<number, object>(), new Map<number, object>()] as const;
  // The lower word is enough as a key, since all elements here share one upper word.
  for (let i = 0; i < count; i += 3) maps[0].set(0x20000 + i, {});
  for (let i = 0; i < subCategories; i += 2) maps[1].set(0x100 + i, {});
  maps[2].set(1, {});
  let found = 0;

  await bench("peer: look up element, sub-category and model in a Map each", () => {
    for (let i = 0; i < count; i++) {
      table.getPackedFeature(i, feature);
      if (maps[0].get(feature.elementId.lower)) found++;
      if (maps[1].get(feature.subCategoryId.lower)) found++;
      if (maps[2].get(feature.modelId.lower)) found++;
    }
  }).run();
  await bench("getAppearance", () => {
    for (let i = 0; i < count; i++) {
      const { elementId, subCategoryId, geometryClass, modelId } = table.getPackedFeature(i, feature);
      const appearance = overrides.getAppearance(
        elementId.lower,
        elementId.upper,
        subCategoryId.lower,
        subCategoryId.upper,
        geometryClass,
        modelId.lower,
        modelId.upper,
        table.type,
        0,
      );
      if (appearance?.overridesSymbology) found++;
    }
  }).run();
  if (found === 0) throw new Error("No appearance was found");
});
