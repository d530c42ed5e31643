/*
 * Turns a label or a selection into paths of instance keys that lead down the tree. Both entries
 * first bring their keys to the classes in modelsTreeClasses, because the shared step groups keys
 * by exactly these names. That step then loads the places of elements and of the models above
 * them, and only afterwards asks the ids cache for paths.
 */
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { HierarchyFilteringPath } from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import {
  FilterLimitExceededError,
  findInstancesByLabel,
  maxFilteringPaths,
} from "#features/panels/tree/findInstancesByLabel.ts";
import type { ContentCounts } from "#features/panels/visibility/ContentCounts.ts";
import { type ModelsTreeHierarchyConfig, modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";
import type { ModelsTreeIdsCache } from "./ModelsTreeIdsCache.ts";

export interface ModelsTreePathsProps {
  readonly varnixAccess: VarnixAccess;
  readonly idsCache: ModelsTreeIdsCache;
  readonly hierarchyConfig: ModelsTreeHierarchyConfig;
}

type KeyPath = readonly VarnixInstanceKey[];

/** Finds the ways to all nodes of the tree that have a text in their labels. */
export async function findModelsTreePaths(
  props: ModelsTreePathsProps,
  label: string,
): Promise<HierarchyFilteringPath[]> {
  const { varnixAccess, hierarchyConfig, idsCache } = props;
  const { subject, model, category } = modelsTreeClasses;
  // Changes "Schema:Class" to "Schema.Class" for the search; a name that already has a dot stays
  // as it is.
  const elementClass = hierarchyConfig.elementClassSpecification.replace(":", ".");
  const found = await Promise.all(
    [subject, model, category, elementClass].map((className) => findInstancesByLabel(varnixAccess, className, label)),
  );
  // Index 3 holds the elements, as Promise.all keeps the order of the classes. The configured
  // class may differ from the general element class, and without the new name these keys would
  // fall out of the grouping by class.
  found[3] = found[3].map(({ id }) => ({ className: modelsTreeClasses.element, id }));
  return toFilteringPaths(await createModelsTreePaths(idsCache, found.flat()));
}

/** Returns the ways to what people have selected, as far as it is in the tree. */
export async function createSelectionPaths(
  { varnixAccess, idsCache }: ModelsTreePathsProps,
  keys: Iterable<VarnixInstanceKey>,
): Promise<KeyPath[]> {
  const treeKeys: VarnixInstanceKey[] = [];
  const treeClasses = new Map<string, string | undefined>();
  for (const { className, id } of keys) {
    if (Id64.isTransient(id)) continue;
    // Asks once per class, however many keys share it. Testing with has also remembers classes
    // that are not in the tree, whose value is undefined.
    if (!treeClasses.has(className)) treeClasses.set(className, await findTreeClass(varnixAccess, className));
    const treeClass = treeClasses.get(className);
    if (treeClass !== undefined) treeKeys.push({ className: treeClass, id });
  }
  return createModelsTreePaths(idsCache, treeKeys);
}

/** Shows all that lies on the way to the ends of some paths. */
export function toFilteringPaths(paths: readonly KeyPath[]): HierarchyFilteringPath[] {
  return paths.map((path) => ({ path, options: { autoExpand: true } }));
}

async function findTreeClass(access: VarnixAccess, className: string): Promise<string | undefined> {
  // The first match in the order of modelsTreeClasses is taken.
  for (const treeClass of Object.values(modelsTreeClasses))
    if (await access.classDerivesFrom(className, treeClass)) return treeClass;
  return undefined;
}

async function createModelsTreePaths(
  idsCache: ModelsTreeIdsCache,
  keys: readonly VarnixInstanceKey[],
): Promise<KeyPath[]> {
  // The limit is on keys, not on paths: one category used in three models is one key here but can
  // lead to several paths.
  if (keys.length > maxFilteringPaths) throw new FilterLimitExceededError();
  const { counts } = idsCache;
  const { subject, model, category } = modelsTreeClasses;
  const byClass = Map.groupBy(keys, ({ className }) => className);
  const idsOf = (className: string) => (byClass.get(className) ?? []).map(({ id }) => id);
  // Finds the models that have a category among their top counts. If 0x10 uses 0x1 and 0x2, and
  // 0x20 uses 0x2, then 0x2 gives both models and 0x1 only the first.
  const getModels = (id: Id64String) =>
    [...counts.topCounts].filter(([, used]) => used.has(id)).map(([found]) => found);
  // Has to finish before the paths are created, as these depend on the places. The models of
  // categories are included because their paths lead through them.
  await loadPlaces(counts, idsOf(modelsTreeClasses.element), [...idsOf(model), ...idsOf(category).flatMap(getModels)]);
  return [
    ...idsOf(subject)
      .filter((id) => idsCache.isShownSubject(id))
      .map((id) => idsCache.createSubjectInstanceKeysPath(id)),
    ...idsOf(model).flatMap((id) => idsCache.createModelInstanceKeyPaths(id)),
    ...idsOf(category).flatMap((id) => idsCache.createCategoryInstanceKeyPaths(id, getModels(id))),
    ...idsOf(modelsTreeClasses.element).flatMap((id) => idsCache.createElementInstanceKeyPaths(id)),
  ].filter((path) => path.length > 0);
}

/** Learns where elements are. Those that a model shows in more detail are on the way to what is in it. */
async function loadPlaces(
  counts: ContentCounts,
  elements: readonly Id64String[],
  models: readonly Id64String[],
): Promise<void> {
  // The elements come first, since the next line reads their models from the loaded places. An
  // element without a place adds no model.
  await counts.loadPlaces(elements);
  const above = new Set([...models, ...elements.flatMap((id) => counts.getPlace(id)?.model ?? [])]);
  // The set grows while it is read.
  for (const model of above) {
    // Climbs one model at a time. If an element is in model 0x30, and 0x30 details an element in
    // model 0x10, then 0x10 is added and visited next; not being modeled, it ends the climb. A
    // model already in the set isn't visited twice.
    if (!counts.isModeled(model)) continue;
    await counts.loadPlaces([model]);
    const place = counts.getPlace(model);
    if (place) above.add(place.model);
  }
}
