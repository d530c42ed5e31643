/*
 * Fills a model with random machines, for tests that need many classes and all sorts of property
 * values. The constants at the top describe the schema, with 18 concrete classes below three
 * abstract kinds. `openPlant` imports it, then decides for each property what its usual value is
 * and how often an instance departs from that, and finally inserts the instances. All choices come
 * from one seeded sequence, so the same count and seed lead to the same values, as long as the
 * order of the calls to `random` stays the same.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";

/**
 * `more` is spread last and can replace what stands before it: the property given as "Group By" is
 * really named `GroupBy`.
 */
const primitive = (name: string, typeName: string, more = {}) => ({
  name,
  type: "PrimitiveProperty",
  typeName,
  ...more,
});

/** Three kinds of machines, and six of each. All have a length of their own, and those of the first kind a voltage. */
const kinds = ["Pump", "Valve", "Motor"];
/**
 * Gives the names Pump0 to Pump5, Valve0 to Valve5 and Motor0 to Motor5.
 */
const leaves = kinds.flatMap((kind) => Array.from({ length: 6 }, (_, index) => ({ kind, name: `${kind}${index}` })));

/**
 * Properties come in by different ways: most from the abstract `Machine`, `Rating` from a mixin,
 * and `Length` from each leaf anew, which makes 18 properties of the same name. The types cover
 * structs, arrays, points, an enumeration and a quantity, and one label contains both kinds of
 * quotes.
 */
const schema = {
  name: "Plant",
  alias: "plant",
  version: "1.0.0",
  references: [
    { name: "FundoCore", version: "1.0.0" },
    { name: "Units", version: "1.0.0" },
    { name: "Formats", version: "1.0.0" },
  ],
  items: {
    Extent: {
      schemaItemType: "KindOfQuantity",
      relativeError: 0.001,
      persistenceUnit: "Units.M",
      presentationUnits: ["Formats.DefaultRealU(2)[Units.M|m]"],
    },
    State: {
      schemaItemType: "Enumeration",
      type: "int",
      isStrict: true,
      enumerators: [
        { name: "Running", value: 1 },
        { name: "Idle", value: 2 },
      ],
    },
    Maker: {
      schemaItemType: "StructClass",
      properties: [primitive("Name", "string"), primitive("Place", "point2d")],
    },
    Rated: {
      schemaItemType: "Mixin",
      appliesTo: "Plant.Machine",
      properties: [primitive("Rating", "int")],
    },
    Machine: {
      schemaItemType: "EntityClass",
      modifier: "Abstract",
      baseClass: "FundoCore.InformationRecordElement",
      properties: [
        primitive("Weight", "double", { kindOfQuantity: "Plant.Extent" }),
        primitive("Group By", "string", { name: "GroupBy", label: `Group "by" 'it'` }),
        primitive("State", "Plant.State"),
        primitive("Serial", "long"),
        primitive("IsSpare", "boolean"),
        primitive("BuiltOn", "dateTime"),
        primitive("Anchor", "point3d"),
        { name: "Maker", type: "StructProperty", typeName: "Plant.Maker" },
        { name: "Tags", type: "PrimitiveArrayProperty", typeName: "string" },
        { name: "Makers", type: "StructArrayProperty", typeName: "Plant.Maker" },
      ],
    },
    ...Object.fromEntries(
      kinds.map((kind) => [kind, { schemaItemType: "EntityClass", modifier: "Abstract", baseClass: "Plant.Machine" }]),
    ),
    ...Object.fromEntries(
      leaves.map(({ kind, name }) => [
        name,
        {
          schemaItemType: "EntityClass",
          baseClass: `Plant.${kind}`,
          mixins: ["Plant.Rated"],
          properties: [
            primitive("Length", "double", { kindOfQuantity: "Plant.Extent" }),
            ...(kind === "Pump" ? [primitive("Voltage", "int")] : []),
          ],
        },
      ]),
    ),
  },
} as SchemaProps;

/**
 * A model with machines of 18 classes. Each property is missing in some, or the same in all, or differs in a few or in many,
 * as the seed has it.
 */
export function openPlant(
  count: number,
  seed: number,
): { readonly db: StandaloneDb; readonly ids: string[]; readonly close: () => void } {
  registerCoreClasses();
  const folder = mkdtempSync(join(tmpdir(), "plant-"));
  const db = StandaloneDb.createEmpty(join(folder, "plant.qvf"), { rootSubject: { name: "Plant" } });
  db.nativeDb.importSchemas([schema]);
  db.saveChanges();
  const { next: random } = seededRandom(seed);
  // Texts that are easy to get wrong in a query: an empty one, both kinds of quotes, the wildcards
  // of LIKE, and letters beyond ASCII.
  const names = ["", "it's", 'a "quoted" one', "%_", "Größe", "ß"];
  // Relies on `random` staying below 1, otherwise the index could lie behind the end.
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)];
  const createPlace = () => ({ x: pick([0, 1]), y: pick([0, 0.5]) });
  const values: Record<string, () => unknown> = {
    weight: () => pick([0, 0.1, 1e-9, 1e12]),
    groupBy: () => pick(names),
    state: () => pick([1, 2]),
    // The large number doesn't fit into 32 bits, but a double still holds it exactly, being below
    // 2 ** 53.
    serial: () => pick([0, 2 ** 52 + 1]),
    isSpare: () => pick([true, false]),
    builtOn: () => pick(["2024-01-01T00:00:00.000Z", "1999-12-31T23:59:59.999Z"]),
    anchor: () => ({ ...createPlace(), z: pick([0, -1]) }),
    maker: () => ({ name: pick(names), place: createPlace() }),
    tags: () => pick([[], ["a"], ["a", 'b"']]),
    makers: () => [{ name: pick(names) }],
    rating: () => pick([0, 7]),
    length: () => pick([0, 3]),
    voltage: () => pick([230, 400]),
    userLabel: () => pick(names),
  };
  // A rarity of 0, which two of five picks give, makes all instances agree, since `random() < 0`
  // is never true. With `1 / count`, about one instance gets a value of its own, with 0.5 about
  // half. Where the usual value is `undefined`, the property is missing in all but those.
  const usual = Object.fromEntries(
    Object.entries(values).map(([name, create]) => [
      name,
      { value: random() < 0.3 ? undefined : create(), rarity: pick([0, 0, 1 / count, 0.01, 0.5]) },
    ]),
  );
  const ids = withEditTxn(db, (txn) =>
    Array.from({ length: count }, () => {
      const props = Object.entries(values).map(([name, create]) => {
        const { value, rarity } = usual[name];
        // A newly created value may happen to equal the usual one, so the rarity is an upper bound
        // for how many differ.
        return [name, random() < rarity ? create() : value] as const;
      });
      const classFullName = `Plant:${pick(leaves).name}`;
      // Only `undefined` is left out: 0, `false` and empty texts are values to be stored.
      // `voltage` goes only to pumps, because the other classes don't declare it.
      const own = Object.fromEntries(
        props.filter(([name, value]) => value !== undefined && (name !== "voltage" || classFullName.includes("Pump"))),
      );
      return txn.insertElement({ classFullName, model: "0x1", code: Code.createEmpty(), ...own });
    }),
  );
  return {
    db,
    ids,
    // Closes before removing the folder that holds the file.
    close() {
      db.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
