/*
 * Puts a schema through 60 random changes and holds the file against a model in memory. Each step
 * alters a copy of the accepted classes and imports it; a refusal by EntoSchemaError keeps the
 * former ones, and another error fails the test. From the first accepted import on, each step,
 * refused or not, inserts one instance and reads back all entity classes. What is expected comes
 * from the recorded instances and the classes as they stand now, so values must outlast later
 * changes.
 */
import { expect, onTestFinished, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { EntoSchemaError } from "#schema/EntoSchemaError.ts";
import type { EntityClassProps, PropertyProps } from "#schema/json/SchemaProps.ts";
import { readRows } from "./testing/readRows.ts";
import { insertInstance, openModelFile } from "./testing/tinyModel.ts";

type Items = Record<string, EntityClassProps>;

test.each([1, 2, 3])("random schemas are refused or keep all values as they change (%d)", (seed) => {
  const { db, close } = openModelFile();
  onTestFinished(close);
  const random = seededRandom(seed);
  const pick = <T>(list: readonly T[]) => list[random.integer(0, list.length - 1)];
  const createProperty = (): PropertyProps => ({
    name: pick([..."abcdef"]),
    type: "PrimitiveProperty",
    typeName: pick(["string", "double"]),
  });

  const isEntity = (name: string) => name.startsWith("C");
  let items: Items = { C0: { schemaItemType: "EntityClass", properties: [createProperty()] } };
  const instances: { readonly id: number; readonly className: string; readonly values: Record<string, unknown> }[] = [];
  const parentsOf = ({ baseClass, mixins = [] }: EntityClassProps) =>
    [...(baseClass ? [baseClass] : []), ...mixins].map((name) => name.replace("Plant.", ""));
  /** The class itself and all that it derives from. */
  const findLine = (name: string): string[] => [name, ...parentsOf(items[name]).flatMap(findLine)];
  /** By name. What is nearer counts, and a base class before mixins. */
  const findProperties = (name: string) => {
    const properties = findLine(name).flatMap((each) => items[each].properties ?? []);
    // The line runs from the class upwards, and a Map keeps the last entry of a name. Reversed, a
    // property "a" of C0 is set first and then replaced by the "a" of a C1 that derives from it.
    return new Map(properties.reverse().map((property) => [property.name, property]));
  };

  const change = (next: Items, step: number) => {
    const entities = Object.keys(next).filter(isEntity);
    const changed = next[pick(entities)];
    const properties = [createProperty()];
    const news: EntityClassProps = { schemaItemType: "EntityClass", properties };
    switch (random.integer(0, 5)) {
      case 0:
        Object.assign(next, { [`M${step}`]: { schemaItemType: "Mixin", appliesTo: "Plant.C0", properties } });
        changed.mixins = [...(changed.mixins ?? []), `Plant.M${step}`];
        return;
      case 1:
        // The new class goes between the changed one and its former base: C1 on C0 becomes C1 on
        // C5 on C0. It also stands behind C1 in the items, so the import meets a class before its
        // base.
        if (changed.baseClass) news.baseClass = changed.baseClass;
        next[`C${step}`] = news;
        changed.baseClass = `Plant.C${step}`;
        return;
      case 2:
        changed.properties = [...(changed.properties ?? []), ...properties];
        return;
      case 3:
        changed.properties = changed.properties?.slice(1);
        return;
      // 4 and 5 both end here, so new leaf classes are the most frequent change.
      default:
        next[`C${step}`] = { ...news, baseClass: `Plant.${pick(entities)}` };
    }
  };

  let accepted = 0;
  for (let step = 1; step <= 60; step++) {
    // The change works in place, so without a copy a refused one would stay in the model.
    const next = structuredClone(items);
    change(next, step);
    try {
      db.importSchemas([{ name: "Plant", alias: "p", version: `${step}.0.0`, items: next }]);
      items = next;
      accepted++;
    } catch (error) {
      if (!(error instanceof EntoSchemaError)) throw error;
    }
    if (accepted === 0) continue;
    const className = pick(Object.keys(items).filter(isEntity));
    const values: Record<string, string | number> = {};
    for (const { name, typeName } of findProperties(className).values())
      values[name] = typeName === "string" ? `${name}${step}` : step + 0.5;
    // Ids are the step numbers, so the recorded instances already have the order that the query
    // below asks for.
    insertInstance(db, step, `Plant.${className}`, values);
    instances.push({ id: step, className, values });

    for (const name of Object.keys(items).filter(isEntity)) {
      const names = [...findProperties(name).keys()];
      const rows = readRows(db, `SELECT ${["EntoInstanceId", ...names]} FROM Plant.${name} ORDER BY EntoInstanceId`);
      const expected = instances
        .filter((instance) => findLine(instance.className).includes(name))
        .map((instance) => [`0x${instance.id.toString(16)}`, ...names.map((each) => instance.values[each] ?? null)]);
      expect(rows, `${name} after step ${step}`).toEqual(expected);
    }
  }
  // Without this, the test would pass even if nearly all changes were refused.
  expect(accepted).toBeGreaterThan(20);
});
