/*
 * Makes random test data together with the answers expected of it. It first draws a small class
 * hierarchy, keeping for each class which properties it has and who declares them, and imports
 * that as a schema. Then it inserts sixty elements of random classes and returns what was put into
 * each. Everything is drawn from one seeded sequence, so a seed that makes a test fail gives the
 * same model again.
 */
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

type Value = string | number;

/** A thing of a random model. */
export interface RandomThing {
  readonly id: Id64String;
  /** Its properties by name. Each has the class that declares it for the thing, and the value if there is one. */
  readonly properties: Readonly<Record<string, { readonly owner: string; readonly value: Value | undefined }>>;
  /** What its checks say. It may have remarks besides. */
  readonly results: readonly (string | undefined)[];
}

/**
 * What is known of a class while the schema is drawn, inherited properties included.
 */
interface ThingClass {
  readonly name: string;
  /** The types of its properties, with the class that declares each. */
  readonly properties: Readonly<Record<string, { readonly owner: string; readonly type: string }>>;
}

/**
 * Makes a model with a schema "Own". Classes derive from "Thing", declare "Size" again, have "Note" as a text or a number,
 * and "Rating" from a mixin.
 */
export function createRandomThings(path: string, seed: number): RandomThing[] {
  registerCoreClasses();
  const random = seededRandom(seed);
  const pick = <T>(values: readonly T[]): T => values[random.integer(0, values.length - 1)];
  const primitive = (name: string, typeName: string, more = {}) => ({
    name,
    type: "PrimitiveProperty",
    typeName,
    ...more,
  });
  // Multi-aspects, because a thing can have several checks at once.
  const aspect = { schemaItemType: "EntityClass", baseClass: "FundoCore.ElementMultiAspect" };
  const items: Record<string, object> = {
    Rated: { schemaItemType: "Mixin", appliesTo: "Own.Thing", properties: [primitive("Rating", "int")] },
    Thing: {
      schemaItemType: "EntityClass",
      baseClass: "FundoCore.InformationRecordElement",
      properties: [primitive("Size", "int")],
    },
    Check: { ...aspect, properties: [primitive("Result", "string")] },
    Remark: { ...aspect, properties: [primitive("Text", "string")] },
  };
  // Grows as classes are made, so a base is always a class that already exists and the hierarchy
  // can become several levels deep.
  const classes: ThingClass[] = [{ name: "Thing", properties: { Size: { owner: "Thing", type: "int" } } }];
  for (const name of ["Door", "Pump", "Pipe", "Wall", "Tank"]) {
    const base = pick(classes);
    const declared: object[] = [];
    // A copy, so that what this class declares does not change its base.
    const properties: Record<string, ThingClass["properties"][string]> = { ...base.properties };
    // Keeps the schema and the expected answers in step. If Door declares "Size" and Pump derives
    // from Door without doing so, the owner for Pump is Door.
    const declare = (property: string, type: string) => {
      declared.push(primitive(property, type, { label: `${property} of ${name}` }));
      properties[property] = { owner: name, type };
    };
    if (random.next() < 0.4) declare("Size", "int");
    // Declared just where none is inherited, since a text must not replace a number further down.
    // Separate branches may still differ in its type.
    if (!properties.Note && random.next() < 0.6) declare("Note", pick(["string", "int"]));
    const isRated = !properties.Rating && random.next() < 0.5;
    // The owner is the mixin, not the class that applies it. Classes derived from this one inherit
    // it and do not apply the mixin again.
    if (isRated) properties.Rating = { owner: "Rated", type: "int" };
    items[name] = {
      schemaItemType: "EntityClass",
      baseClass: `Own.${base.name}`,
      mixins: isRated ? ["Own.Rated"] : [],
      properties: declared,
    };
    classes.push({ name, properties });
  }
  const db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Things" } });
  const references = [{ name: "FundoCore", version: "1.0.0" }];
  // The classes have to be in the file before the first thing can be inserted.
  db.nativeDb.importSchemas([{ name: "Own", alias: "own", version: "1.0.0", references, items } as SchemaProps]);
  db.saveChanges();
  const things = withEditTxn(db, (txn) =>
    Array.from({ length: 60 }, (): RandomThing => {
      const { name, properties } = pick(classes);
      const values = Object.entries(properties).map(([property, { owner, type }]) => {
        // Undefined stands for a property without a value. The text "1" looks like the number 1,
        // so the two types of "Note" can be told apart.
        const value = pick<Value | undefined>(type === "int" ? [1, 2, 3, undefined] : ["1", "a", undefined]);
        return [property, { owner, value }] as const;
      });
      // Properties without a value are left out of the insert, but stay in the returned record.
      // Inserts take the names in lower case, so "Size" becomes "size".
      const props = values.flatMap(([property, { value }]) =>
        value === undefined ? [] : [[property.toLowerCase(), value]],
      );
      const place = { classFullName: `Own:${name}`, model: "0x1", code: Code.createEmpty() };
      const id = txn.insertElement({ ...place, ...Object.fromEntries(props) });
      // None to two results, in the order in which the checks are inserted.
      const results = Array.from({ length: random.integer(0, 2) }, () => pick(["passed", "failed", undefined]));
      const addAspect = (name: string, members: object) =>
        txn.insertAspect({ classFullName: `Own:${name}`, element: { id }, ...members });
      // An undefined result still makes a check, one without a value.
      for (const result of results) addAspect("Check", result === undefined ? {} : { result });
      // About half of the things get a remark, which the returned results do not mention.
      if (random.next() < 0.5) addAspect("Remark", { text: "x" });
      return { id, properties: Object.fromEntries(values), results };
    }),
  );
  db.close();
  return things;
}
