import { UiCore } from "./UiCore.ts";
import { usePackageTranslation } from "./usePackageTranslation.ts";

const defaults = {
  "elementSeparator.label": "Drag to resize",
  "tree.expand": "Expand",
  "tree.collapse": "Collapse",
};
const fallback = (key: string) => (UiCore.initialized ? UiCore.translate(key) : undefined);

/** Translates the kit's own texts. */
export function useTranslation() {
  return usePackageTranslation({ namespace: UiCore.localizationNamespace, fallback, defaults });
}
