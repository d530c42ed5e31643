import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { createLabelReader, readChangedRows } from "./changedEntities.ts";
import { TxnStore } from "./TxnStore.ts";

/** What was done to an element since the last changeset. */
export interface PendingElement {
  readonly opcode: DbOpcode;
  /** For an element that is gone: its class, and what people knew it by. */
  readonly deleted?: { readonly classId: SqliteValue; readonly label: string | undefined };
}

const { Insert, Delete, Update } = DbOpcode;

/** Sums up what the transactions of a file have changed that no changeset has yet. It reads each of them once. */
export class PendingElements {
  private readonly connection: SqliteConnection;
  private readonly store: TxnStore;
  /** Keyed by the id and the time of each transaction: an undo frees ids, which are used again. */
  private known = new Map<string, ReadonlyMap<bigint, PendingElement>>();

  constructor(connection: SqliteConnection, store = new TxnStore(connection)) {
    this.connection = connection;
    this.store = store;
  }

  read(): ReadonlyMap<bigint, PendingElement> {
    const known = new Map<string, ReadonlyMap<bigint, PendingElement>>();
    const sum = new Map<bigint, PendingElement>();
    for (const { id, timestamp } of this.store.readAll(false)) {
      const key = `${id} ${timestamp}`;
      const changes = this.known.get(key) ?? this.readTxn(this.store.readChanges(id).changes);
      known.set(key, changes);
      for (const [element, change] of changes) {
        const before = sum.get(element)?.opcode;
        if (before !== Insert) sum.set(element, before === Delete ? { opcode: Update } : change);
        // What came and went again is no change.
        else if (change.opcode === Delete) sum.delete(element);
      }
    }
    this.known = known;
    return sum;
  }

  private readTxn(changes: Uint8Array): ReadonlyMap<bigint, PendingElement> {
    const elements = new Map<bigint, PendingElement>();
    for (const [id, { opcode }] of readChangedRows(this.connection, changes, "Element")) elements.set(id, { opcode });
    const readLabel = createLabelReader(this.connection);
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      if (cursor.opcode !== Delete || cursor.table.name !== "fundo_Element") continue;
      const deleted = { classId: cursor.oldValue(1) ?? null, label: readLabel(cursor) };
      elements.set(cursor.keyValue(0) as bigint, { opcode: Delete, deleted });
    }
    // What belongs to no element, such as the place on the earth, is the model's own: it is noted as a change of the root
    // subject.
    if (elements.size === 0 && changes.length > 0) elements.set(1n, { opcode: Update });
    return elements;
  }
}

/** Elements of one class to which the same was done. */
export interface PendingElementGroup {
  readonly opcode: DbOpcode;
  /** "Schema:Class". */
  readonly classFullName: string;
  readonly ids: CompressedId64Set;
  /** What people know them by, in the order of `ids`; `null` for one without a name. Absent when many elements have changed. */
  readonly names?: readonly (string | null)[];
}

/** People don't look at more names. */
const maxNamed = 1000;

/** Finds the classes of changed elements, and their names. */
export function listPendingElements(
  { connection, schemas }: EntoFile,
  changes: ReadonlyMap<bigint, PendingElement>,
): PendingElementGroup[] {
  const groups = new Map<
    string,
    { opcode: DbOpcode; classId: SqliteValue; elements: Map<Id64String, string | null> }
  >();
  const add = (id: bigint, opcode: DbOpcode, classId: SqliteValue, name: SqliteValue | undefined) => {
    const key = `${opcode} ${classId}`;
    let group = groups.get(key);
    if (!group) {
      group = { opcode, classId, elements: new Map() };
      groups.set(key, group);
    }
    group.elements.set(idFromInteger(id), name ? String(name) : null);
  };
  for (const [id, { opcode, deleted }] of changes) if (deleted) add(id, opcode, deleted.classId, deleted.label);
  for (const [id, classId, userLabel, codeValue] of connection.readRows(
    "SELECT Id,EntoClassId,UserLabel,CodeValue FROM fundo_Element WHERE Id IN (SELECT value FROM json_each(?))",
    `[${[...changes.keys()]}]`,
  ))
    add(id as bigint, changes.get(id as bigint)?.opcode ?? Update, classId, userLabel || codeValue);
  return Array.from(groups.values()).flatMap(({ opcode, classId, elements }) => {
    const entoClass = schemas.classById(Number(classId));
    if (!entoClass) return [];
    const ids = CompressedId64Set.sortAndCompress(elements.keys());
    const names =
      changes.size > maxNamed
        ? undefined
        : Array.from(CompressedId64Set.iterable(ids), (id) => elements.get(id) ?? null);
    return { opcode, classFullName: fullNameOf(entoClass), ids, ...(names && { names }) };
  });
}
