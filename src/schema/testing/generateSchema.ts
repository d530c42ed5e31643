/*
 * Builds the properties of a schema named Plant with one enumeration and as many entity classes as
 * asked for. Nothing is random, so equal counts give equal schemas.
 */
import type {
  EntityClassProps,
  EnumerationProps,
  PrimitivePropertyProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";

const typeNames = ["string", "int", "double", "boolean", "dateTime", "long", "point3d", "Plant.State"];

/** A schema as large as the largest in use: entity classes in families of ten, each with ten properties of its own. */
export function generateSchema(classCount = 2000): SchemaProps {
  const items: Record<string, EntityClassProps | EnumerationProps> = {
    State: {
      schemaItemType: "Enumeration",
      type: "int",
      isStrict: true,
      enumerators: [
        { name: "Planned", value: 1 },
        { name: "Built", value: 2, label: "As built" },
      ],
    },
  };
  for (let i = 0; i < classCount; i++) {
    // The first class of the ten is the base of the other nine: for 27 it is 20, so Class27
    // extends Plant.Class20, which is already among the items.
    const first = i - (i % 10);
    const entityClass: EntityClassProps = { schemaItemType: "EntityClass", label: `Class ${i}` };
    if (i !== first) entityClass.baseClass = `Plant.Class${first}`;
    // Names carry the place in the family, so Property7_0 of Class27 does not override the
    // inherited Property0_0.
    entityClass.properties = Array.from(
      { length: 10 },
      (_, j): PrimitivePropertyProps => ({
        name: `Property${i % 10}_${j}`,
        type: "PrimitiveProperty",
        label: `Property ${j}`,
        typeName: typeNames[(i + j) % typeNames.length],
      }),
    );
    items[`Class${i}`] = entityClass;
  }
  return {
    $schema: "https://corvane.com/json_schemas/ento/32/entoschema",
    name: "Plant",
    version: "01.00.00",
    alias: "plant",
    items,
  };
}
