import { findRoot, type InstanceSet, selectIds, uniteSets } from "#backend/presentation/queries/InstanceSet.ts";
import type { QueriedModel } from "#backend/presentation/queries/QueriedModel.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { InstanceKeyProps, KeySetProps } from "#common/presentation/KeySetProps.ts";
import { listInstanceKeys } from "#common/presentation/listInstanceKeys.ts";
import { selectLevel } from "./selectLevel.ts";

/** The instances that the keys of a request mean; a group represents all in it. One set for each root class. */
export async function selectKeys(model: QueriedModel, keys: KeySetProps): Promise<InstanceSet[]> {
  const [[className, ids] = [], ...others] = keys.instanceKeys;
  if (className !== undefined && typeof ids === "string" && ids !== "0" && others.length + keys.nodeKeys.length === 0) {
    // A class may have very many instances, and nobody has to read them one by one.
    const found = model.schemas.findClass(className);
    return found ? [selectIds(findRoot(found), ids)] : [];
  }
  const groups = await Promise.all(keys.nodeKeys.map((key) => ("level" in key ? selectLevel(model, key.level) : [])));
  return uniteSets([...selectInstances(model, readInstanceKeys(keys)), ...groups.flat()]);
}

function* readInstanceKeys({ instanceKeys, nodeKeys }: KeySetProps): Iterable<InstanceKeyProps> {
  yield* listInstanceKeys(instanceKeys);
  for (const key of nodeKeys) if ("instanceKeys" in key) yield* key.instanceKeys;
}
