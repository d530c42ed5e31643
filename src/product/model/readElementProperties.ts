/*
 * Asks the presentation layer for the properties of one element and reshapes its tree into groups.
 * `toTexts` and `toText` call each other until they reach primitive values.
 */
import type { Id64String } from "#core/ids/Id64.ts";
import type { ElementPropertyItem, ElementPropertyItems } from "#features/presentation/content/ElementProperties.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { PropertyGroup, PropertyText } from "./ModelContents.ts";

/** Reads what is known of an element, grouped and written for people. */
export async function readElementProperties(varnix: VarnixConnection, elementId: Id64String): Promise<PropertyGroup[]> {
  const properties = await Presentation.presentation.getElementProperties({ varnix, elementId });
  if (!properties) throw new Error(`The model has no element ${elementId}`);
  // Only categories become groups; other items at the top level are left out.
  return Object.entries(properties.items).flatMap(([label, item]) =>
    item.type === "category" ? [{ label, properties: toTexts(item.items) }] : [],
  );
}

function toTexts(items: ElementPropertyItems): PropertyText[] {
  // Items are keyed by label, which therefore serves as the name, too.
  return Object.entries(items).map(([label, item]) => ({ name: label, label, value: toText(item) }));
}

function toText(item: ElementPropertyItem): PropertyText["value"] {
  switch (item.type) {
    case "primitive":
      return item.value;
    case "category":
      return toTexts(item.items);
    case "struct":
      return toTexts(item.members);
    case "array": {
      if (item.valueType === "primitive") return item.values.join(", ");
      // A single struct is shown without a number: its members stand directly under the label.
      // From two on, each is numbered, starting at "1".
      if (item.values.length === 1) return toTexts(item.values[0]);
      return item.values.map((members, index) => {
        const number = `${index + 1}`;
        return { name: number, label: number, value: toTexts(members) };
      });
    }
  }
}
