import { findRoot, type InstanceSet, uniteSets, writeIdTest } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { InstanceKeyProps, KeySetProps } from "#common/presentation/KeySetProps.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { selectLevel } from "./selectLevel.ts";

/** The instances that the keys of a request stand for; a group stands for all in it. One set for each root class. */
export async function selectKeys(model: QueriedModel, keys: KeySetProps): Promise<InstanceSet[]> {
  const [[className, ids] = [], ...others] = keys.instanceKeys;
  if (className !== undefined && typeof ids === "string" && ids !== "0" && others.length + keys.nodeKeys.length === 0) {
    // Of one class, there may be very many, and nobody has to read them one by one.
    const found = model.schemas.findClass(className);
    return found ? [{ root: findRoot(found), condition: writeIdTest(ids) }] : [];
  }
  const groups = await Promise.all(keys.nodeKeys.map((key) => ("level" in key ? selectLevel(model, key.level) : [])));
  return uniteSets([...selectInstances(model, readInstanceKeys(keys)), ...groups.flat()]);
}

function* readInstanceKeys({ instanceKeys, nodeKeys }: KeySetProps): Iterable<InstanceKeyProps> {
  for (const [className, ids] of instanceKeys) {
    // The invalid id alone is no set.
    const list = typeof ids !== "string" ? ids : ids === "0" ? [] : CompressedId64Set.iterable(ids);
    for (const id of list) yield { className, id };
  }
  for (const key of nodeKeys) if ("instanceKeys" in key) yield* key.instanceKeys;
}
