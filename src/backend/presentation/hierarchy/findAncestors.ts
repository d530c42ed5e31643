import { filterByText } from "#backend/presentation/expressions/filterInstances.ts";
import { type FoundInstance, readAll, readInstances } from "#backend/presentation/labels/readInstances.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { followPath, reversePath } from "#backend/presentation/queries/followPath.ts";
import {
  findRoot,
  type InstanceSet,
  intersectSets,
  narrow,
  selectClasses,
  uniteSets,
} from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, toFullName, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import type { InstanceNodeSpecification, NodesRule } from "#common/presentation/Ruleset.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { findSpecifications, type NumberedSpecification } from "./findSpecifications.ts";
import { selectCandidates } from "./selectCandidates.ts";
import { selectNodes } from "./selectLevel.ts";

/** Names an instance or a fixed node, whatever way leads to it; `rootPlace` stands above all. */
export type Place = string;

export const rootPlace: Place = "root";

/** What leads from the root to some nodes. */
export interface Ancestry {
  /** The nodes that were looked for. */
  readonly hits: ReadonlySet<Place>;
  readonly instances: ReadonlyMap<Place, FoundInstance>;
  /** What is below a place, by specification. Some may be listed twice. */
  readonly children: ReadonlyMap<Place, ReadonlyMap<NumberedSpecification, readonly (readonly Place[])[]>>;
}

/** How far above a node the root may be. */
const maxDepth = 30;
/** How many parents are looked at for nodes that are below every instance of some classes. */
const maxParents = 1000;

/** A node with some below it. Many nodes may share one list. */
interface Link {
  readonly parent: InstanceKeyProps | { readonly nodeId: string } | undefined;
  readonly children: readonly Place[];
}

/** Goes up from some nodes, one level after the other. Each is looked at once, however many ways lead to it. */
export async function findAncestors(
  context: RulesetContext,
  hits: readonly FoundInstance[],
  fixedHits: readonly string[],
): Promise<Ancestry> {
  const { model } = context;
  const specifications = findSpecifications(context);
  const instances = new Map<Place, FoundInstance>();
  const children = new Map<Place, Map<NumberedSpecification, (readonly Place[])[]>>();
  const seen = new Set<Place>();
  const hitPlaces = new Set([
    ...hits.map((key) => placeOf(model, key)),
    ...fixedHits.map((nodeId) => placeOf(model, { nodeId })),
  ]);
  let keys: readonly FoundInstance[] = hits;
  let nodeIds: readonly string[] = fixedHits;
  for (let depth = 0; depth < maxDepth && (keys.length > 0 || nodeIds.length > 0); depth++) {
    for (const key of keys) instances.set(placeOf(model, key), key);
    const found = await Promise.all(
      specifications.map((entry) => findLinks(model, entry, keys, nodeIds, specifications)),
    );
    const parents = new Map<Place, Link["parent"]>();
    for (const [index, links] of found.entries()) {
      for (const link of links) {
        const { parent } = link;
        const place = placeOf(model, parent);
        const below = children.get(place) ?? new Map<NumberedSpecification, (readonly Place[])[]>();
        const lists = below.get(specifications[index]) ?? [];
        lists.push(link.children);
        children.set(place, below.set(specifications[index], lists));
        if (!seen.has(place)) parents.set(place, parent);
        seen.add(place);
      }
    }
    const next = [...parents.values()];
    nodeIds = next.flatMap((parent) => (parent && "nodeId" in parent ? parent.nodeId : []));
    keys = await readAll(
      model,
      selectInstances(
        model,
        next.filter((parent) => parent !== undefined && "id" in parent),
      ),
    );
  }
  return { hits: hitPlaces, instances, children };
}

/** Which of some nodes are in the tree, among those that `findAncestors` began with. */
export function listReached({ hits, children }: Ancestry): ReadonlySet<Place> {
  const reached = new Set([rootPlace]);
  for (const place of reached)
    for (const lists of children.get(place)?.values() ?? [])
      for (const list of lists) for (const child of list) reached.add(child);
  return hits.intersection(reached);
}

export function placeOf(model: QueriedModel, node: Link["parent"]): Place {
  if (!node) return rootPlace;
  if ("nodeId" in node) return `fixed ${node.nodeId}`;
  const entoClass = model.schemas.findClass(node.className);
  return `${entoClass && findRoot(entoClass).idx} ${node.id}`;
}

/** Finds what the nodes that a specification gives are below. */
async function findLinks(
  model: QueriedModel,
  { specification, parent }: NumberedSpecification,
  keys: readonly FoundInstance[],
  nodeIds: readonly string[],
  all: readonly NumberedSpecification[],
): Promise<Link[]> {
  if (specification.specType === "RelatedNodes") {
    if (!parent || "nodeId" in parent) return [];
    const links = selectInstances(model, keys).map((set) => findRelatedLinks(model, specification, parent, set));
    return (await Promise.all(links)).flat();
  }
  let places: Place[] = [];
  if (specification.specType === "FixedNode") {
    const { nodeId } = specification;
    if (nodeIds.includes(nodeId)) places = [placeOf(model, { nodeId })];
  } else {
    const found = intersectSets(await selectNodes(model, specification, []), selectInstances(model, keys));
    places = (await readAll(model, found)).map((key) => placeOf(model, key));
  }
  if (places.length === 0) return [];
  const parents = await findStaticParents(model, parent, all);
  return parents.map((above) => ({ parent: above, children: places }));
}

/** What is above nodes that don't depend on it. */
async function findStaticParents(
  model: QueriedModel,
  parent: NodesRule["parent"],
  all: readonly NumberedSpecification[],
): Promise<Link["parent"][]> {
  if (!parent || "nodeId" in parent) return [parent];
  const nodes = await Promise.all(all.map(({ specification }) => selectCandidates(model, specification)));
  const sets = intersectSets(selectClasses(model, parent), uniteSets(nodes.flat()));
  return (await Promise.all(sets.map((set) => readInstances(model, set, { start: 0, size: maxParents })))).flat();
}

/** Goes the path of a specification backwards. */
async function findRelatedLinks(
  model: QueriedModel,
  { path, classes, instanceFilter }: Extract<InstanceNodeSpecification, { specType: "RelatedNodes" }>,
  parents: Exclude<NodesRule["parent"], undefined | { readonly nodeId: string }>,
  start: InstanceSet,
): Promise<Link[]> {
  let set = classes ? narrow(start, model.writeClassTest(entoSql`this.EntoClassId`, classes)) : start;
  if (instanceFilter) set = await filterByText(model, set, instanceFilter);
  const end = followPath(model, set, reversePath(path));
  if (!end) return [];
  const root = findRoot(end.targetClass);
  const rows = await model.query<[child: Id64String, parent: Id64String, className: string]>(entoSql`
    SELECT pair.origin, this.EntoInstanceId, this.EntoClassId
    FROM (${end.pairs}) pair JOIN ${writeClass(root)} this ON this.EntoInstanceId=pair.id
    WHERE ${model.writeClassTest(entoSql`this.EntoClassId`, parents)}`);
  return rows.map(([child, id, className]) => ({
    parent: { className: toFullName(className), id },
    children: [`${start.root.idx} ${child}`],
  }));
}
