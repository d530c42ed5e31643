/*
 * Turns what was found above some hits into a tree of nodes that runs down from the root. A writer
 * goes through the laid out ways: `write` takes the parts below one node, `writeLevel` takes one
 * level through its groupings, and each instance or fixed node leads back into `write`. A group
 * stays if something below it was kept or, in a searched level, if its own label contains the
 * text.
 */
import { type FoundInstance, readAll } from "#backend/presentation/labels/readInstances.ts";
import { intersectSets } from "#backend/presentation/queries/InstanceSet.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import { selectInstances } from "#backend/presentation/queries/selectInstances.ts";
import type {
  GroupingNodeKeyProps,
  LevelProps,
  NodeKeyProps,
  NodePathElementProps,
} from "#common/presentation/NodeProps.ts";
import { createFixedNode, createInstanceNode, type NodeChildren, type NodePlace } from "./createNode.ts";
import { type Ancestry, placeOf } from "./findAncestors.ts";
import { findChildren, findFixedChildren } from "./findChildren.ts";
import { type GroupHits, hasText } from "./findGroupHits.ts";
import { findLevelParts } from "./findLevelParts.ts";
import { layOutWays, type WayNode } from "./layOutWays.ts";
import { readGroups } from "./readGroups.ts";
import { selectLevel } from "./selectLevel.ts";

/** A text that labels of groups may contain. */
export interface GroupSearch {
  readonly text: string;
  readonly groups: GroupHits;
}

/** Makes the nodes on the ways from the root, also those of the groups between. */
export async function createPaths(
  context: RulesetContext,
  ancestry: Ancestry,
  search?: GroupSearch,
): Promise<NodePathElementProps[]> {
  // Asked once for all instances, so that `getChildren` can answer without a query while nodes are
  // made, also for an instance at several places.
  const getChildren = await findChildren(context, [...ancestry.instances.values()]);
  return new PathWriter(context, ancestry, getChildren, search).write(layOutWays(ancestry), undefined);
}

/** An instance at one of its places in the tree. */
interface PlacedInstance extends FoundInstance {
  readonly way: WayNode;
}

class PathWriter {
  private readonly context: RulesetContext;
  private readonly ancestry: Ancestry;
  private readonly getChildren: (instance: FoundInstance) => NodeChildren;
  private readonly search: GroupSearch | undefined;
  private readonly compare: Intl.Collator["compare"];

  constructor(
    context: RulesetContext,
    ancestry: Ancestry,
    getChildren: PathWriter["getChildren"],
    search: GroupSearch | undefined,
  ) {
    this.context = context;
    this.ancestry = ancestry;
    this.getChildren = getChildren;
    this.search = search;
    this.compare = new Intl.Collator(context.locale, { numeric: true }).compare;
  }

  /** The nodes below one that lead to hits. */
  async write(
    { place: parentPlace, below }: WayNode,
    parentKey: NodeKeyProps | undefined,
  ): Promise<NodePathElementProps[]> {
    // Matched by number, as `findSpecifications` makes new objects at each call, so the keys of
    // `below` can't be compared with them.
    const ways = new Map(Array.from(below, ([{ number }, nodes]) => [number, nodes]));
    const withGroups = this.search?.groups.specifications.get(parentPlace);
    const elements = findLevelParts(this.context, parentKey).map(async ({ place, fixed, level }) => {
      const found = ways.get(place.number) ?? [];
      if (fixed) {
        if (found.length === 0) return [];
        const children = await findFixedChildren(this.context, fixed);
        return [await this.writeBelow(found[0], createFixedNode(place, fixed, children))];
      }
      const instances = found.flatMap((way) => {
        const instance = this.ancestry.instances.get(way.place);
        return instance ? { ...instance, way } : [];
      });
      // A searched level is written even without instances: the label of a group can contain the
      // text while none of its members is a hit.
      const isSearched = withGroups?.has(place.number) === true;
      return instances.length > 0 || isSearched ? this.writeLevel(place, level, instances, isSearched) : [];
    });
    return (await Promise.all(elements)).flat();
  }

  private async writeBelow(way: WayNode, node: NodePathElementProps["node"]): Promise<NodePathElementProps> {
    return { node, children: await this.write(way, node.key) };
  }

  private async writeLevel(
    place: NodePlace,
    level: LevelProps,
    instances: readonly PlacedInstance[],
    isSearched: boolean,
  ): Promise<NodePathElementProps[]> {
    const { model } = this.context;
    // The number of groups passed so far is the index: with two groupings, a level with one group
    // takes the second, and one with two groups finds none and lists its instances.
    const grouping = level.specification.groupBy?.at(level.groups.length);
    if (!grouping) {
      const inOrder = instances.toSorted((a, b) => this.compare(a.label, b.label));
      return Promise.all(
        inOrder.map((instance) =>
          this.writeBelow(instance.way, createInstanceNode(place, instance, level, this.getChildren(instance))),
        ),
      );
    }
    const groups = await readGroups(this.context, place, level, await selectLevel(model, level), grouping);
    const elements = groups.map(async (node) => {
      if (!("level" in node.key)) return [];
      const members = await this.findMembers(node.key, instances);
      const isHit = isSearched && hasText(node.label.displayValue, this.search?.text ?? "");
      // Without a search, a group with no hits ends here. With one it is still opened, since a
      // group inside it may match.
      if (members.length === 0 && !isSearched) return [];
      // The number stays, for groups inside belong to the same specification; only the path grows.
      // Below a group at `0:A` an instance gets the path `0:A`, `0:0x1`.
      const inside = { ...place, parentPath: node.key.pathFromRoot };
      const children = await this.writeLevel(inside, node.key.level, members, isSearched);
      return isHit || children.length > 0 ? [{ node, children }] : [];
    });
    return (await Promise.all(elements)).flat();
  }

  /** The instances that are in a group. */
  private async findMembers(
    { level }: GroupingNodeKeyProps,
    instances: readonly PlacedInstance[],
  ): Promise<readonly PlacedInstance[]> {
    // The instances were narrowed by the outer groups already, so only the last one is left to
    // test. Class and label are known from the instance, other values need a query.
    const group = level.groups.at(-1);
    if (group?.type === "class") return instances.filter(({ className }) => className === group.className);
    if (group?.type === "label") return instances.filter(({ label }) => label === group.label);
    if (instances.length === 0) return [];
    const { model } = this.context;
    const sets = await selectLevel(model, level);
    const members = await readAll(model, intersectSets(sets, selectInstances(model, instances)));
    // A model has the id of an element.
    const places = new Set(members.map((member) => placeOf(model, member)));
    // Filters the given instances rather than returning `members`, which have no way; one instance
    // may stand on several ways, and all of them are kept.
    return instances.filter(({ way }) => places.has(way.place));
  }
}
