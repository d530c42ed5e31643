/*
 * Adds, changes and removes the rows of aspects, each through the stored class that knows its
 * columns. A new aspect names its class itself, while for an existing one the class is looked up
 * by id, so that a caller needs no more than the id. The methods of the class open their own write
 * on the store; `deleteAspectsOf` runs inside one that its caller has opened.
 */
import type { ElementAspectProps } from "#common/element/ElementAspectProps.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";
import type { StoredClass } from "./StoredClass.ts";

const table = "fundo_ElementAspect";

/** Writes the aspects of elements. */
export class Aspects {
  private readonly store: InstanceStore;

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /** Writes a new aspect of an element and returns its id. */
  insert(props: ElementAspectProps): Id64String {
    const { store } = this;
    const stored = store.findClass(props.classFullName, "ElementAspect");
    const values = stored.toValues(store.toRow(stored, props));
    const element = values[stored.indexOf("element")];
    // A missing or removed element ends here, before anything is looked up or written for it.
    if (typeof element !== "bigint")
      throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs an element that it belongs to`);
    store.checkReferences(stored, values, new Set());
    // The query compares the exact class: an element may have aspects of two different unique
    // classes, but a second one of the same class throws.
    if (store.isA(stored.entoClass.id, "ElementUniqueAspect")) {
      const sql = `SELECT 1 FROM ${table} WHERE ElementId=? AND EntoClassId=?`;
      if (store.connection.readRow(sql, element, stored.entoClass.id))
        throw new CorvaneError(
          DbResult.QO_SQLITE_CONSTRAINT_UNIQUE,
          `The element ${idFromInteger(element)} has a ${stored.fullName} already`,
        );
    }
    return store.writeNew(stored, (id) => stored.insert(id, values));
  }

  /** Changes what the record has a value for; `null` removes a value. An aspect stays with its element. */
  update(props: Partial<ElementAspectProps>): void {
    const { store } = this;
    const { id, stored } = findAspect(store, props.id);
    store.checkSameClass(stored, props);
    const values = stored.toValues(store.toRow(stored, props));
    // Blanks the element and the value right after it, so positions 3 and 4 if the element is at
    // 3. Another element in `props` is thus passed over without an error.
    values.fill(undefined, stored.indexOf("element"), stored.indexOf("element") + 2);
    store.checkReferences(stored, values, new Set());
    store.write(() => stored.update(id, values));
  }

  delete(aspectId: Id64String): void {
    const { store } = this;
    const { id, stored } = findAspect(store, aspectId);
    store.write(() => stored.delete(id));
  }
}

/** Within the write that deletes the elements. `elements` is a JSON list of their ids. */
export function deleteAspectsOf(store: InstanceStore, elements: string): void {
  // The list is bound as one parameter, however many elements it holds. Their aspects may be of
  // different classes, hence the class is read with each row.
  for (const [id, classId] of store.connection.readRows(
    `SELECT Id,EntoClassId FROM ${table} WHERE ElementId IN (SELECT value FROM json_each(?))`,
    elements,
  ))
    store.classById(Number(classId)).delete(id as bigint);
}

function findAspect(store: InstanceStore, aspectId: Id64String | undefined): { id: bigint; stored: StoredClass } {
  const id = requireId(aspectId);
  const classId = store.findClassId(table, id);
  if (classId === undefined) throw new CorvaneError(VarnixStatus.NotFound, `There is no aspect ${aspectId}`);
  return { id, stored: store.classById(classId) };
}
