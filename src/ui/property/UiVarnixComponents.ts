import english from "#locales/en/UiVarnixComponents.json" with { type: "json" };
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";
import { UiPackage } from "#ui/kit/foundation/UiPackage.ts";

/** What works with models: quantities, colours, views. */
export const UiVarnixComponents = new UiPackage("UiVarnixComponents", "ui.varnixComponents", english);

export type ModelComponentTextKey = TextKey<typeof english>;
