import { UiPackage } from "#ui/kit/foundation/UiPackage.ts";
import { componentTexts } from "./componentTexts.ts";

/** What shows and edits properties and trees. */
export const UiComponents = new UiPackage("UiComponents", "ui.components", componentTexts);
