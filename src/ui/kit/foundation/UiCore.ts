import english from "#locales/en/UiCore.json" with { type: "json" };
import type { TextKey } from "#ui/kit/foundation/PackageTexts.ts";
import { UiPackage } from "./UiPackage.ts";

/** The kit. */
export const UiCore = new UiPackage("UiCore", "ui.kit", english);

export type KitTextKey = TextKey<typeof english>;
