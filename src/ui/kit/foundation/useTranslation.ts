import { UiCore } from "./UiCore.ts";

/** Translates the kit's own texts. */
export const { useTranslation } = UiCore;
