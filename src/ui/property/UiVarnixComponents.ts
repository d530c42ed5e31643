import { UiPackage } from "#ui/kit/foundation/UiPackage.ts";
import { modelComponentTexts } from "./modelComponentTexts.ts";

/** What works with models: quantities, colours, views. */
export const UiVarnixComponents = new UiPackage("UiVarnixComponents", "ui.varnixComponents", modelComponentTexts);
