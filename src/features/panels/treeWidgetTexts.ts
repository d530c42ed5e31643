import english from "#locales/en/TreeWidget.json" with { type: "json" };
import { PackageTexts, type TextKey, usePackageTexts } from "#ui/kit/foundation/PackageTexts.ts";

/** The texts of the trees. */
export const TreeWidget = new PackageTexts("TreeWidget", english);

export type TreeWidgetTextKey = TextKey<typeof english>;

/** Translates these texts in a component. */
export const useTreeWidgetTranslation = () => usePackageTexts(TreeWidget);
