/*
 * Turns loose keys into sets of instances, one for each root class, so that keys of different
 * classes below the same root end up in one set. Class names are looked up once per call, then the
 * ids gather under the root's `idx`, and `selectIds` makes a set of each group. Without usable
 * keys the result is empty.
 */
import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import { findRoot, type InstanceSet, selectIds } from "./InstanceSet.ts";
import type { QueriedModel } from "./QueriedModel.ts";

/** The instances of some keys. Keys whose class the model doesn't have are left out. */
export function selectInstances(model: QueriedModel, keys: Iterable<InstanceKeyProps>): InstanceSet[] {
  const classes = new Map<string, SchemaViewClass | undefined>();
  const idsOfRoots = new Map<number, { readonly root: SchemaViewClass; readonly ids: Id64String[] }>();
  for (const { className, id } of keys) {
    // `has` and not `get`: a name that the model lacks is stored as `undefined`, so it isn't
    // looked up again either.
    if (!classes.has(className)) {
      const found = model.schemas.findClass(className);
      classes.set(className, found && findRoot(found));
    }
    const root = classes.get(className);
    // An id that isn't valid drops only its own key, the others still count.
    if (!root || !Id64.isValidId64(id)) continue;
    const group = idsOfRoots.get(root.idx);
    if (group) group.ids.push(id);
    else idsOfRoots.set(root.idx, { root, ids: [id] });
  }
  return Array.from(idsOfRoots.values(), ({ root, ids }) => selectIds(root, ids));
}
