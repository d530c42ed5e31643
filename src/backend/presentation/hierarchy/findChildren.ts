/*
 * Tells for nodes whether something is below them and whether that can be filtered. Instances are
 * sorted by the specifications that apply to their classes, then each specification is asked about
 * all its instances together. The places with something below end up in one set, so the function
 * that is returned answers without further queries. A fixed node is asked about alone.
 */
import type { FoundInstance } from "#backend/presentation/labels/readInstances.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { followPath } from "#backend/presentation/queries/followPath.ts";
import { hasInstances, writeFrom } from "#backend/presentation/queries/InstanceSet.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { FixedNodeSpecification, NodeSpecification } from "#common/presentation/Ruleset.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { NodeChildren } from "./createNode.ts";
import { type Place, placeOf } from "./findAncestors.ts";
import { findSpecifications, isBelow, type NumberedSpecification } from "./findSpecifications.ts";
import { selectNodes } from "./selectLevel.ts";

/** Finds out which instances have nodes below them, for all of them at once. */
export async function findChildren(
  context: RulesetContext,
  instances: readonly FoundInstance[],
): Promise<(instance: FoundInstance) => NodeChildren> {
  const { schemas } = context.model;
  const specifications = findSpecifications(context);
  const byClass = new Map<string, readonly NumberedSpecification[]>();
  const parents = new Map<NumberedSpecification, FoundInstance[]>();
  for (const instance of instances) {
    let below = byClass.get(instance.className);
    if (!below) {
      const entoClass = schemas.findClass(instance.className);
      // Which specifications apply depends on the class alone, so a thousand instances of two
      // classes are matched twice. A class that the model doesn't have gets none, and its
      // instances show no children.
      below = specifications.filter((entry) => entoClass && isBelow(entry, schemas, entoClass));
      byClass.set(instance.className, below);
    }
    for (const entry of below) {
      const found = parents.get(entry);
      if (found) found.push(instance);
      else parents.set(entry, [instance]);
    }
  }
  // A model has the id of an element.
  const withChildren = new Set<Place>();
  const finding = Array.from(parents, async ([{ specification }, found]) => {
    for (const place of await findParents(context, specification, found)) withChildren.add(place);
  });
  // The returned function reads the set without waiting, so it must be complete by now.
  await Promise.all(finding);
  return (instance) => ({
    hasChildren: withChildren.has(placeOf(context.model, instance)),
    supportsFiltering: hasLevel(byClass.get(instance.className) ?? []),
  });
}

/**
 * With only fixed nodes below, the node has children but no filtering.
 */
export async function findFixedChildren(
  context: RulesetContext,
  { nodeId }: FixedNodeSpecification,
): Promise<NodeChildren> {
  const below = findSpecifications(context).filter((entry) => isBelow(entry, context.model.schemas, { nodeId }));
  const found = await Promise.all(below.map(({ specification }) => isOccupied(context, specification)));
  return { hasChildren: found.includes(true), supportsFiltering: hasLevel(below) };
}

/** The places of the instances that have nodes of a specification below them. */
async function findParents(
  context: RulesetContext,
  specification: NodeSpecification,
  instances: readonly FoundInstance[],
): Promise<Place[]> {
  const { model } = context;
  // Nodes that don't follow a path from their parent are the same below each: all the instances
  // have them or none has.
  if (specification.specType !== "RelatedNodes")
    return (await isOccupied(context, specification)) ? instances.map((instance) => placeOf(model, instance)) : [];
  const found = selectInstances(model, instances).map(async (parents) => {
    const end = followPath(model, parents, specification.path);
    const [nodes] = await selectNodes(model, specification, [parents]);
    if (!end || !nodes) return [];
    // Keeps a parent if at least one path from it ends at a node of the specification. `DISTINCT`
    // makes fifty such ends one row.
    const query = entoSql`SELECT DISTINCT pair.origin FROM (${end.pairs}) pair
      WHERE pair.id IN (SELECT this.EntoInstanceId ${writeFrom(nodes)})`;
    // Has to be the same text as `placeOf` gives, or the lookup fails: root class 7 and id 0x1a
    // make `7 0x1a`.
    return (await model.query<[id: Id64String]>(query)).map(([id]) => `${parents.root.idx} ${id}`);
  });
  return (await Promise.all(found)).flat();
}

/** Whether a specification gives nodes wherever it applies. */
async function isOccupied({ model }: RulesetContext, specification: NodeSpecification): Promise<boolean> {
  if (specification.specType === "FixedNode") return true;
  const sets = await selectNodes(model, specification, []);
  return (await Promise.all(sets.map((set) => hasInstances(model, set)))).includes(true);
}

/**
 * Filters belong to levels of instances; `findLevelParts` passes none to fixed nodes.
 */
function hasLevel(specifications: readonly NumberedSpecification[]): boolean {
  return specifications.some(({ specification }) => specification.specType !== "FixedNode");
}
