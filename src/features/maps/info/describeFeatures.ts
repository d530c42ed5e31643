/*
 * Turns the answers of map layers into one HTML element for a message. Layers that answer with an
 * element of their own have it copied in as it is; for the others each feature becomes a block
 * with the sublayer's name and its attributes. Attribute texts are set through `textContent`, so
 * markup in the data appears as plain characters.
 */
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import type { MapFeatureInfo } from "#frontend/view/mapServices.ts";
import { isSubLayerInfo } from "./readSubLayerInfos.ts";

/** How many features of a map are described after a click. */
const maxFeatures = 5;

/** Returns what layers know of a place, for people; `undefined` when it is nothing. */
export function describeFeatures({ layerInfos = [] }: MapFeatureInfo): HTMLElement | undefined {
  const element = document.createElement("div");
  const add = (text: string, parent: HTMLElement, tag: "div" | "strong" = "div") => {
    const line = document.createElement(tag);
    line.textContent = text;
    parent.append(line);
  };
  // Shared by all layers: with 3 features in the first and 4 in the second, 3 and 2 are described.
  // Ready-made elements don't count.
  let rest = maxFeatures;
  for (const { subLayerInfos = [] } of layerInfos) {
    if (subLayerInfos instanceof HTMLElement) {
      // Appending the element itself would move it out of the answer, which listeners of the tool
      // also receive.
      element.append(subLayerInfos.cloneNode(true));
      continue;
    }
    for (const { subLayerName, features } of subLayerInfos.filter(isSubLayerInfo))
      for (const { attributes } of features.slice(0, Math.max(0, rest))) {
        rest--;
        const block = document.createElement("div");
        add(subLayerName, block, "strong");
        for (const { property, value } of attributes)
          if (isPrimitiveValue(value) && value.displayValue)
            add(`${property.displayLabel}: ${value.displayValue}`, block);
        element.append(block);
      }
  }
  return element.childNodes.length > 0 ? element : undefined;
}
