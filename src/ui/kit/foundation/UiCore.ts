import { englishTexts } from "./englishTexts.ts";
import { UiPackage } from "./UiPackage.ts";

/** The kit. */
export const UiCore = new UiPackage("UiCore", "ui.kit", englishTexts);
