import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { guidToBytes, idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import type { InstanceKey, InstanceKeyArg, InstanceRow } from "./InstanceRow.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";

/** Finds and reads instances of any kind. */
export class Instances {
  private readonly store: InstanceStore;

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /** Finds an instance by its id and a base class, by its federation GUID or by its code. Throws when there is none. */
  resolveKey(arg: InstanceKeyArg): InstanceKey {
    const { store } = this;
    const row = findRow(store, arg);
    if (!row) throw new CorvaneError(VarnixStatus.NotFound, `There is no instance with ${JSON.stringify(arg)}`);
    return { id: idFromInteger(row[0] as bigint), classFullName: store.classById(Number(row[1])).fullName };
  }

  /** All properties of an instance that have a value. Throws when it is gone. */
  read({ id, classFullName }: InstanceKey, { wantGeometry }: ReadInstanceOptions = {}): InstanceRow {
    const { store } = this;
    const entoClass = store.schemas.findClassByFullName(classFullName);
    const row = entoClass && store.classById(entoClass.id).read(requireId(id), wantGeometry);
    if (!row) throw new CorvaneError(VarnixStatus.NotFound, `There is no ${classFullName} ${id}`);
    return row;
  }
}

function findRow(store: InstanceStore, arg: InstanceKeyArg): SqliteRow | undefined {
  const { connection } = store;
  if ("partialKey" in arg) {
    const { id, baseClassName } = arg.partialKey;
    const base = store.schemas.findClassByFullName(baseClassName);
    if (!base?.tables.length) throw new CorvaneError(VarnixStatus.BadArg, `There is no class "${baseClassName}"`);
    const integer = requireId(id);
    const classId = store.findClassId(base.tables[0], integer);
    return classId !== undefined && base.descendants.has(classId) ? [integer, classId] : undefined;
  }
  if ("federationGuid" in arg) {
    if (!Guid.isGuid(arg.federationGuid)) return undefined;
    const sql = "SELECT Id,EntoClassId FROM fundo_Element WHERE FederationGuid=?";
    return connection.readRow(sql, guidToBytes(arg.federationGuid));
  }
  const { spec, scope, value } = arg.code;
  // Elements without a code have nothing in common.
  if (!value) return undefined;
  const sql = "SELECT Id,EntoClassId FROM fundo_Element WHERE CodeSpecId=? AND CodeScopeId=? AND CodeValue=?";
  return connection.readRow(sql, idToInteger(spec), idToInteger(scope), value);
}

export interface ReadInstanceOptions {
  /** Adds the geometry, which may be large. */
  readonly wantGeometry?: boolean;
}
