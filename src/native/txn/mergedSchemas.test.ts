/*
 * Tests how two copies of one model file merge changesets that carry schema imports along with
 * element changes. The array `history` plays the part of a server: `push` pulls first, writes what
 * is pending to a changeset file and appends its props, and `pull` applies the entries past the
 * copy's own changeset index. The first tests play out fixed orders of import, insert and push.
 * The last one lets two owners work at random from a seed and then compares the contents of both
 * files.
 */
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { createModelFile } from "#native/createModelFile.ts";
import { checkIntegrity } from "#native/entosql/checkIntegrity.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";
import type {
  ClassProps,
  EntityClassProps,
  PropertyProps,
  RelationshipClassProps,
  SchemaProps,
} from "#schema/json/SchemaProps.ts";
import { TxnArchive } from "./TxnArchive.ts";
import { readContent } from "./testing/modelContent.ts";
import { readWithoutTxns, redo, undo } from "./testing/undo.ts";
import type { UnkeptChange } from "./UnkeptChange.ts";

const coreReference = { name: "FundoCore", version: "1.0.0" };
const propertyOf = (name: string, typeName: string): PropertyProps => ({ name, type: "PrimitiveProperty", typeName });

/** Roads that others can add kinds and properties to. */
function roads(minor: number, properties: PropertyProps[], items: Record<string, EntityClassProps> = {}): SchemaProps {
  const road: EntityClassProps = { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement", properties };
  return {
    name: "Roads",
    alias: "r",
    version: `1.0.${minor}`,
    references: [coreReference],
    items: { Road: road, ...items },
  };
}

let folder: string;
let copies: QvfDb[];
let place: { readonly model: Id64String; readonly category: Id64String };
let history: ChangesetFileProps[];

// Both copies start from one file whose transactions are deleted before it is copied, so they
// share the schema and the building but have nothing pending. The ids in `place` are therefore
// valid in either copy.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "schemas-"));
  const paths = ["one.qvf", "two.qvf"].map((name) => join(folder, name));
  createModelFile(paths[0], { rootSubject: { name: "Site" } });
  const db = open(paths[0]);
  db.importSchemas([roads(0, [])]);
  place = insertBuilding(db);
  db.saveChanges();
  db.txns.deleteAllTxns();
  db.closeFile();
  copyFileSync(paths[0], paths[1]);
  copies = paths.map(open);
  // The copies get the ids 2 and 3. `Owner` builds its schema name from this id, which keeps the
  // schemas of the two owners apart.
  for (const [i, copy] of copies.entries()) copy.resetBriefcaseId(i + 2);
  history = [];
});
afterEach(() => {
  // The files are closed before their folder goes, since Windows doesn't delete open files.
  for (const db of copies) db.closeFile();
  rmSync(folder, { recursive: true });
});

function open(path: string): QvfDb {
  const db = new QvfDb();
  db.openVarnix(path, OpenMode.ReadWrite);
  return db;
}

/**
 * Indexes in the history count from 1, so the index of the copy's changeset is also the place of
 * the first entry that it lacks: at index 1 with three entries, `slice(1)` yields changesets 2 and
 * 3.
 */
function pull(db: QvfDb): UnkeptChange[] {
  const archive = new TxnArchive(`${db.getFilePath()}.txns`);
  db.changesets.beginMerge(archive);
  for (const props of history.slice(db.getCurrentChangeset().index)) db.applyChangeset(props);
  const unkept = db.changesets.endMerge();
  rmSync(archive.folder, { recursive: true, force: true });
  return unkept;
}

/**
 * Pulling first puts the new changeset on top of all that is in the history. If that throws,
 * nothing is added to it. If the merge leaves no transaction pending, no changeset is made.
 * `changesetPushed` moves the copy's index on, so that its next pull skips its own entry.
 */
function push(db: QvfDb): UnkeptChange[] {
  const unkept = pull(db);
  if (!db.txns.hasPendingTxns) return unkept;
  const index = history.length + 1;
  const props = db.changesets.createChangeset(join(folder, `${index}.changes`), "");
  history.push({ ...props, index, pushDate: "", userCreated: "" });
  db.changesets.changesetPushed(index);
  return unkept;
}

const insert = (db: QvfDb, classFullName: string, values: object) =>
  db.elements.insert(elementRow(classFullName, undefined, { ...place, ...values }));
/**
 * The lookup starts from the base class of elements, so an id is enough to find an element of a
 * derived class.
 */
const read = (db: QvfDb, id: Id64String) =>
  db.instances.read(db.instances.resolveKey({ partialKey: { id, baseClassName: "FundoCore:Element" } }));

test("elements get a place for the properties that others have added to their class meanwhile", () => {
  const [one, two] = copies;
  one.importSchemas([roads(1, [propertyOf("Width", "double")])]);
  one.saveChanges();
  // It is written down in several pieces.
  const first = insert(two, "Roads:Road", { userLabel: "before the import".padEnd(2 ** 20) });
  insert(two, "Roads:Road", {});
  two.saveChanges();
  push(two);
  push(one);
  // The import is in the history by now, but this copy hasn't pulled it and still inserts by the
  // class without `Width`.
  const second = insert(two, "Roads:Road", { userLabel: "before the pull" });
  two.saveChanges();
  push(two);
  pull(one);
  // Comparing the contents alone would also pass if both copies lacked these rows in the same way.
  for (const db of copies)
    expect([first, second].map((id) => db.connection.readRow("SELECT Id FROM r_Road WHERE Id=?", BigInt(id)))).toEqual([
      [BigInt(first)],
      [BigInt(second)],
    ]);
  expect(readContent(one.connection)).toEqual(readContent(two.connection));
});

test("an import that others have made too is gone after the merge, and what was built on it stays", () => {
  const [one, two] = copies;
  for (const db of copies) {
    db.importSchemas([roads(1, [propertyOf("Width", "double")])]);
    db.saveChanges("Import");
  }
  // This element uses the copy's own import, which the merge is about to drop in favour of the
  // equal one in the history.
  const road = insert(two, "Roads:Road", { width: 7 });
  two.saveChanges("Build");
  push(one);
  pull(two);
  expect(two.txns.store.readAll(false).map(({ description }) => description)).toEqual(["Build"]);
  expect(read(two, road).width).toBe(7);
  // With "Build" taken back, nothing of the copy's own import may be left that the other copy
  // doesn't have.
  two.txns.replayTxns(two.txns.findAll(), true);
  expect(readContent(two.connection)).toEqual(readContent(one.connection));
});

test("versions that don't go together are refused until one has all of both", () => {
  const [one, two] = copies;
  const [width, lanes] = [propertyOf("Width", "double"), propertyOf("Lanes", "int")];
  one.importSchemas([roads(1, [width])]);
  one.saveChanges();
  push(one);
  // Both copies call their version 1.0.1, but each has a property that the other lacks.
  two.importSchemas([roads(1, [lanes])]);
  two.saveChanges();
  const road = insert(two, "Roads:Road", { lanes: 4 });
  two.saveChanges();
  const before = readContent(two.connection);
  expect(() => push(two)).toThrow("Roads.Road.Lanes isn't in Roads 1.0.1 of others");
  // The pull inside `push` has failed halfway through a merge, and the file must be as it was
  // before.
  expect(readContent(two.connection)).toEqual(before);
  // Version 1.0.2 has `Lanes` and also the `Width` of the pushed 1.0.1, so the same push now goes
  // through, with the element that was refused before.
  two.importSchemas([roads(2, [lanes, width])]);
  two.saveChanges();
  push(two);
  push(one);
  expect(read(one, road).lanes).toBe(4);
  expect(readContent(one.connection)).toEqual(readContent(two.connection));
});

test.each([
  ["a property", { Road: roads(0, []).items?.Road }, "Ring"],
  ["the class", {}, undefined],
])("elements are kept as far as there is a place for them when others remove %s", (_, items, userLabel) => {
  const [one, two] = copies;
  one.importSchemas([roads(1, [propertyOf("Width", "double")])]);
  one.saveChanges();
  push(one);
  pull(two);
  const road = insert(two, "Roads:Road", { width: 7, userLabel: "Ring" });
  two.saveChanges();
  one.importSchemas([{ ...roads(0, []), version: "2.0.0", items: items as SchemaProps["items"] }]);
  one.saveChanges();
  push(one);
  // The element is reported in both cases, because its width has no place any more.
  expect(pull(two)).toMatchObject([{ id: road, cause: DbConflictCause.NotFound }]);
  const row = two.connection.readRow("SELECT UserLabel FROM fundo_Element WHERE Id=?", BigInt(road));
  // Without the property the element keeps its row and its label. Without the class the row itself
  // is gone, so `row` is undefined.
  expect(row?.[0]).toBe(userLabel);
});

/** A copy whose owner imports ever newer versions of a schema, and works with what it offers. */
class Owner {
  readonly db: QvfDb;
  private readonly random: (count: number) => number;
  private readonly name: string;
  /**
   * The place in this array is the number in the class name: `lanes[3]` is `Lane3`. Classes are
   * added at the end and not removed, which keeps the names valid.
   */
  private readonly lanes: EntityClassProps[] = [];
  private readonly items: Record<string, ClassProps | RelationshipClassProps> = {
    Size: { schemaItemType: "StructClass", properties: [propertyOf("Width", "double"), propertyOf("Lanes", "int")] },
  };
  private version = 0;

  constructor(db: QvfDb, random: (count: number) => number) {
    this.db = db;
    this.random = random;
    this.name = `Lanes${db.ids.briefcaseId}`;
  }

  /** Both owners give their properties the same names, and use the table of the roads. */
  private growSchema(): void {
    // The lanes, items and version change before the import. If the file refuses it, they stay
    // changed, and the next import offers them again under a higher version.
    const { random, lanes } = this;
    if (lanes.length === 0 || random(3) === 0)
      lanes.push({
        schemaItemType: "EntityClass",
        baseClass: random(2) === 0 ? "Roads.Road" : "FundoCore.PhysicalElement",
        properties: [],
      });
    const lane = random(lanes.length);
    const properties = lanes[lane].properties ?? [];
    const name = `P${properties.length}`;
    const type = ["double", "string", "int", "binary", "point3d", "dateTime", "boolean", "size", "next"][random(9)];
    if (type === "size") properties.push({ name, type: "StructProperty", typeName: `${this.name}.Size` });
    else if (type === "next") properties.push(this.addRelationship(`Lane${lane}`, name));
    else properties.push(propertyOf(name, type));
    const schema: SchemaProps = {
      name: this.name,
      alias: this.name,
      version: `1.0.${++this.version}`,
      references: [coreReference, { name: "Roads", version: "1.0.0" }],
      items: { ...this.items, ...Object.fromEntries(lanes.map((props, i) => [`Lane${i}`, props])) },
    };
    // Later calls add to the same property arrays, so the import gets a copy that they can't
    // change.
    this.db.importSchemas([structuredClone(schema)]);
    this.db.saveChanges("Import");
  }

  /**
   * Adds the relationship class to `items` and returns the property that points to it, so it has
   * to run before the schema is put together. For `P2` of `Lane0` the class is `Lane0P2`.
   */
  private addRelationship(lane: string, property: string): PropertyProps {
    const end = (multiplicity: string, constraintClass: string) => ({
      ...{ multiplicity, roleLabel: "leads to", polymorphic: true },
      constraintClasses: [constraintClass],
    });
    this.items[`${lane}${property}`] = {
      schemaItemType: "RelationshipClass",
      strength: "Referencing",
      strengthDirection: "Forward",
      modifier: "None",
      source: end("(0..*)", `${this.name}.${lane}`),
      target: end("(0..1)", "FundoCore.PhysicalElement"),
    };
    const relationshipName = `${this.name}.${lane}${property}`;
    return { name: property, type: "NavigationProperty", relationshipName, direction: "Forward" } as PropertyProps;
  }

  /**
   * Derives the values from one random number and gives each property a value in about half of the
   * cases. With 73 the minutes are 10 + 23 = 33; they stay between 10 and 59 and so have two
   * digits.
   */
  private makeValues(properties: readonly PropertyProps[]): Record<string, unknown> {
    const number = this.random(100);
    const values: Record<string, unknown> = {
      double: number / 7,
      string: `text ${number}`,
      int: number,
      binary: Uint8Array.of(number, 2, 3),
      point3d: { x: number, y: 0, z: -1 },
      dateTime: `2026-12-31T10:${10 + (number % 50)}:00.000Z`,
      boolean: number % 2 === 0,
      [`${this.name}.Size`]: { width: number / 3, lanes: number },
    };
    const chosen = properties.filter(() => this.random(2) === 0);
    // Navigation properties have no `typeName`; they get the id of some element.
    const valueFor = (typeName: unknown) => (typeName === undefined ? { id: this.pick() } : values[String(typeName)]);
    return Object.fromEntries(chosen.map(({ name, typeName }) => [name.toLowerCase(), valueFor(typeName)]));
  }

  private readonly actions: readonly (() => void)[] = [
    () => this.growSchema(),
    () => {
      // Before the first lane exists the remainder by 0 is NaN, no lane is found and the access
      // throws, which `work` counts as a refused action.
      const lane = this.random(this.lanes.length);
      const values = this.makeValues(this.lanes[lane].properties ?? []);
      const geometry = this.random(2) === 0 ? { geom: [{ lineSegment: [[this.random(99), 0, 0]] }] } : {};
      insert(this.db, `${this.name}:Lane${lane}`, { ...values, ...geometry });
    },
    () => void insert(this.db, "Roads:Road", { userLabel: `Road ${this.random(99)}` }),
    () => {
      const id = this.pick();
      const { classFullName = "" } = read(this.db, id);
      const [schema, name] = classFullName.split(":");
      // `Lane12` gives 12, the place in `lanes`. Elements of other schemas get a new label and
      // nothing else, as their properties aren't known here.
      const properties = schema === this.name ? (this.lanes[Number(name.slice(4))].properties ?? []) : [];
      this.db.elements.update({ id, userLabel: `Label ${this.random(99)}`, ...this.makeValues(properties) } as never);
    },
    () => this.db.elements.delete(this.pick()),
    () => {
      const classFullName = "FundoCore:ElementRefersToElements";
      this.db.relationships.insert({ classFullName, sourceId: this.pick(), targetId: this.pick() });
    },
    () => this.db.saveChanges(),
    () => {
      // Saving first puts unsaved work into a transaction of its own, so the undo doesn't meet
      // pending changes.
      this.db.saveChanges();
      undo(this.db);
      if (this.random(2) === 0) redo(this.db);
    },
  ];

  private pick(): Id64String {
    // The fixed order makes a seed pick the same elements in each run. Without elements, `BigInt`
    // throws on undefined.
    const rows = this.db.connection.readRows("SELECT Id FROM fundo_GeometricElement3d ORDER BY Id");
    return `0x${BigInt(rows[this.random(rows.length)]?.[0] as bigint).toString(16)}`;
  }

  work(): void {
    // Runs 1 to 15 actions, as the count goes down to 0 inclusive.
    for (let count = this.random(15); count >= 0; count--)
      try {
        this.actions[this.random(this.actions.length)]();
      } catch {
        // What the file refuses is no part of the history.
      }
    this.db.saveChanges();
  }

  /** The elements of its own classes, without what others may change. */
  readLanes(): Map<Id64String, unknown> {
    const lanes = new Map<Id64String, unknown>();
    for (const [id] of this.db.connection.readRows("SELECT Id FROM fundo_GeometricElement3d")) {
      // The other owner may relabel any element it picks, so labels and modification times can't
      // be compared.
      const { userLabel: _, lastMod: __, ...lane } = read(this.db, `0x${(id as bigint).toString(16)}`);
      if (lane.classFullName?.startsWith(this.name)) lanes.set(lane.id ?? "", lane);
    }
    return lanes;
  }
}

test.each([1, 2, 3])("two copies with ever new schemas of their own end up equal (%i)", (seed) => {
  // A small generator makes failures repeatable by their seed. Its products stay far below 2 ** 53
  // and are exact: seed 1 starts at 7920, and the next state is 382306320. Both owners draw from
  // the same sequence.
  let state = seed * 7919 + 1;
  const random = (count: number) => {
    state = (state * 48271) % 0x7fffffff;
    return state % count;
  };
  const owners = copies.map((db) => new Owner(db, random));
  for (let round = 0; round < 8; round++)
    for (const owner of owners) {
      owner.work();
      const { db } = owner;
      // In about a third of the turns nothing is pushed, so that transactions pile up and a later
      // merge spans more.
      if (random(3) === 0) continue;
      const before = owner.readLanes();
      readWithoutTxns(db);
      // They may refer to what others have deleted.
      const unkept = new Set(push(db).map(({ id }) => id));
      // The loop goes over the lanes that are left, since the other owner may have deleted some.
      for (const [id, lane] of owner.readLanes()) if (!unkept.has(id)) expect(lane).toEqual(before.get(id));
      expect([...checkIntegrity(db)].filter(([, result]) => result !== 1n)).toEqual([]);
    }
  // The first two pushes bring out what is still pending. The second two bring each copy what the
  // other has pushed since.
  for (const db of [...copies, ...copies]) push(db);
  expect(readContent(copies[0].connection)).toEqual(readContent(copies[1].connection));
});
