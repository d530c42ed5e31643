import english from "#locales/en/UiComponents.json" with { type: "json" };
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";
import { UiPackage } from "#ui/kit/foundation/UiPackage.ts";

/** What shows and edits properties and trees. */
export const UiComponents = new UiPackage("UiComponents", "ui.components", english);

export type ComponentTextKey = TextKey<typeof english>;
