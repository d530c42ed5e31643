/*
 * Makes one update and one insert in a sample model, reads them back from the local changes, and
 * compares what comes out with what was put in. The data goes row by row from
 * `SqliteChangesetReader` through `ChangesetEntoAdaptor` into `PartialChangeUnifier`, which joins
 * the rows of an instance in the cache that it was given. A second test checks by itself how the
 * adaptor puts a value at a path.
 */
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { ChangeUnifierCache } from "./ChangeCache.ts";
import {
  type ChangedInstance,
  ChangesetEntoAdaptor,
  PropertyFilter,
  type ReadChangesOptions,
} from "./ChangesetEntoAdaptor.ts";
import { PartialChangeUnifier } from "./PartialChangeUnifier.ts";
import { SqliteChangesetReader } from "./SqliteChangesetReader.ts";

test.each([
  ["in memory", () => ChangeUnifierCache.createInMemoryCache()],
  ["in a file, read in small pieces", () => ChangeUnifierCache.createSqliteBackedCache(1)],
])("changes are read as whole instances before and after them: kept %s", (_, createCache) => {
  const db = openSample();
  const wall = findPart(db, "Wall 0.1");
  const before = db.elements.getElementProps<GeometricElement3dProps>(wall);
  // The id and the GUID belong to the wall: without them, the rest can be inserted as another
  // element of the same class, model and category.
  const { id: __, federationGuid: ___, ...props } = before;
  // Along x alone: the changeset doesn't have the other coordinates.
  const { y, z } = Point3d.fromJSON(before.placement?.origin);
  const origin = { x: 100, y, z };
  const inserted = withEditTxn(db, (txn) => {
    txn.updateElement({
      id: wall,
      userLabel: "Moved",
      placement: { ...before.placement, origin, angles: {} },
    });
    return txn.insertElement({ ...props, userLabel: "New" });
  });

  const read = (options?: ReadChangesOptions) => {
    const cache = createCache();
    using reader = new ChangesetEntoAdaptor(SqliteChangesetReader.openLocalChanges({ db }), options);
    const unifier = new PartialChangeUnifier(cache);
    while (reader.step()) unifier.appendFrom(reader);
    const found = new Map<string, ChangedInstance>();
    for (const instance of unifier.instances)
      found.set(`${instance.$meta.instanceKey.id} ${instance.$meta.stage}`, instance);
    // The map has one entry for an id and a stage. If parts of one instance stayed apart, for
    // example under two classes, the later would replace the earlier and the map would be smaller
    // than the count.
    expect(found.size).toBe(unifier.getInstanceCount());
    // Comes last, as `unifier.instances` reads from the cache.
    cache.dispose();
    return found;
  };

  const elements = read({ classes: ["fundo.PhysicalElement"] });
  // An update gives two instances, an insert only the one after it: 2 + 1 = 3.
  expect([...elements.keys()].sort()).toEqual([`${wall} New`, `${wall} Old`, `${inserted} New`].sort());
  expect(elements.get(`${wall} Old`)).toMatchObject({ userLabel: "Wall 0.1" });
  const moved = elements.get(`${wall} New`);
  expect(moved).toMatchObject({ userLabel: "Moved", origin });
  // One row from each table was joined here. `op` stays an update because both rows are updates.
  expect(moved?.$meta).toMatchObject({ op: DbOpcode.Update, tables: ["fundo_Element", "fundo_GeometricElement3d"] });
  expect(elements.get(`${inserted} New`)).toMatchObject({
    userLabel: "New",
    category: { id: before.category },
    $meta: { op: DbOpcode.Insert, instanceKey: { id: inserted, classFullName: before.classFullName } },
  });
  // The model that they are in has changed too.
  expect(read().size).toBeGreaterThan(elements.size);
  const keys = read({ propFilter: PropertyFilter.InstanceKey }).get(`${wall} New`) ?? {};
  expect(Object.keys(keys)).toEqual(["$meta"]);
});

test("values are set at a path, but never where all records would get them", () => {
  const target: Record<string, unknown> = { model: null };
  ChangesetEntoAdaptor.setValue(target, "model.id", "0x1");
  ChangesetEntoAdaptor.setValue(target, "model.relClassName", "A:B");
  for (const path of ["a.b.__proto__.c", "constructor.prototype.c"])
    expect(() => ChangesetEntoAdaptor.setValue(target, path, 1), path).toThrow("access string cannot contain");
  expect(() => ChangesetEntoAdaptor.setValue(target, "a.", 1)).toThrow("not access string was specified.");
  // The first `setValue` put an object in the place of null, the second added to it. The refused
  // paths left nothing behind, not even an empty `a`.
  expect(target).toEqual({ model: { id: "0x1", relClassName: "A:B" } });
});
