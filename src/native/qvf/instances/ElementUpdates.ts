import type { ElementProps } from "#common/element/ElementProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { toUpdateRow } from "./Elements.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";

/** New values for elements of one class. */
export interface ElementsUpdate {
  readonly ids: BigInt64Array;
  /** As `Elements.update` takes it in a file without a model above it. */
  readonly row: InstanceRow;
}

/**
 * Collects updates of elements, for a thread that can't ask their classes. Those of one class that get the same values are
 * kept together.
 */
export class ElementUpdates {
  private readonly store: InstanceStore;
  private readonly groups: UpdatedGroup[] = [];
  /** The last group of each class. */
  private readonly latest = new Map<bigint, UpdatedGroup>();

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /**
   * Adds an element by its id, with its new values. Throws when its class refuses the update, and returns false when the
   * class has more to do than to refuse it.
   */
  add(props: Partial<ElementProps>): boolean {
    const { store } = this;
    const { database } = store;
    const id = requireId(props.id);
    const found = store.connection.readRow("SELECT EntoClassId,ModelId FROM fundo_Element WHERE Id=?", id);
    if (!found) throw new CorvaneError(VarnixStatus.NotFound, `There is no element ${props.id}`);
    const [classId, model] = found as [bigint, bigint];
    const stored = store.classById(Number(classId));
    const behavior = store.behaviorOf(stored);
    if (!database || behavior?.onWritten) return false;
    behavior?.onUpdate?.({ varnix: database, props, id: idFromInteger(id), model: idFromInteger(model) });
    const { id: _, ...values } = props;
    let group = this.latest.get(classId);
    if (!group || !hasSameMembers(group.values, values)) {
      group = { values, row: toUpdateRow(store, stored, props), ids: [] };
      this.latest.set(classId, group);
      this.groups.push(group);
    }
    group.ids.push(id);
    return true;
  }

  toList(): ElementsUpdate[] {
    return this.groups.map(({ ids, row }) => ({ ids: BigInt64Array.from(ids), row }));
  }
}

interface UpdatedGroup {
  readonly values: object;
  readonly row: InstanceRow;
  readonly ids: bigint[];
}

function hasSameMembers(a: object, b: object): boolean {
  const entries = Object.entries(a);
  return (
    entries.length === Object.keys(b).length && entries.every(([name, value]) => Object.is(Reflect.get(b, name), value))
  );
}
