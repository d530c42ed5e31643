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
import { type Ancestry, maxDepth, type Place, placeOf, rootPlace } from "./findAncestors.ts";
import { findChildren, findFixedChildren } from "./findChildren.ts";
import { readGroups } from "./readGroups.ts";
import { selectLevel } from "./selectLevel.ts";

/** Makes the nodes on all ways from the root, also those of the groups between. */
export async function createPaths(context: RulesetContext, ancestry: Ancestry): Promise<NodePathElementProps[]> {
  const getChildren = await findChildren(context, [...ancestry.instances.values()]);
  return new PathWriter(context, ancestry, getChildren).write(rootPlace, undefined);
}

class PathWriter {
  private readonly context: RulesetContext;
  private readonly ancestry: Ancestry;
  private readonly getChildren: (instance: FoundInstance) => NodeChildren;
  private readonly compare: Intl.Collator["compare"];

  constructor(context: RulesetContext, ancestry: Ancestry, getChildren: PathWriter["getChildren"]) {
    this.context = context;
    this.ancestry = ancestry;
    this.getChildren = getChildren;
    this.compare = new Intl.Collator(context.locale, { numeric: true }).compare;
  }

  /** The nodes below a place that lead to hits. */
  async write(place: Place, parentKey: NodeKeyProps | undefined): Promise<NodePathElementProps[]> {
    const parentPath = parentKey?.pathFromRoot ?? [];
    const below = this.ancestry.children.get(place);
    if (!below || parentPath.length > maxDepth) return [];
    const inOrder = [...below].sort(([a], [b]) => a.number - b.number);
    const elements = inOrder.map(async ([{ number, specification }, places]) => {
      const nodePlace = { parentPath, number };
      if (specification.specType === "FixedNode") {
        const children = await findFixedChildren(this.context, specification);
        return [await this.writeBelow([...places][0], createFixedNode(nodePlace, specification, children))];
      }
      const instances = [...places].flatMap((child) => this.ancestry.instances.get(child) ?? []);
      const parent = parentKey && "instanceKeys" in parentKey ? parentKey.instanceKeys[0] : undefined;
      const level: LevelProps = { specification, ...(parent && { parent }), filters: [], groups: [] };
      return this.writeLevel(nodePlace, level, instances);
    });
    return (await Promise.all(elements)).flat();
  }

  private async writeBelow(place: Place, node: NodePathElementProps["node"]): Promise<NodePathElementProps> {
    return { node, children: await this.write(place, node.key) };
  }

  private async writeLevel(
    place: NodePlace,
    level: LevelProps,
    instances: readonly FoundInstance[],
  ): Promise<NodePathElementProps[]> {
    const { model } = this.context;
    const grouping = level.specification.groupBy?.at(level.groups.length);
    if (!grouping) {
      const inOrder = instances.toSorted((a, b) => this.compare(a.label, b.label));
      return Promise.all(
        inOrder.map((instance) => {
          const node = createInstanceNode(place, instance, level, this.getChildren(instance));
          return this.writeBelow(placeOf(model, instance), node);
        }),
      );
    }
    const groups = await readGroups(this.context, place, level, await selectLevel(model, level), grouping);
    const elements = groups.map(async (node) => {
      if (!("level" in node.key)) return [];
      const members = await this.findMembers(node.key, instances);
      const inside = { ...place, parentPath: node.key.pathFromRoot };
      return members.length > 0 ? [{ node, children: await this.writeLevel(inside, node.key.level, members) }] : [];
    });
    return (await Promise.all(elements)).flat();
  }

  /** The instances that are in a group. */
  private async findMembers(
    { level }: GroupingNodeKeyProps,
    instances: readonly FoundInstance[],
  ): Promise<readonly FoundInstance[]> {
    const group = level.groups.at(-1);
    if (group?.type === "class") return instances.filter(({ className }) => className === group.className);
    if (group?.type === "label") return instances.filter(({ label }) => label === group.label);
    const { model } = this.context;
    const sets = await selectLevel(model, level);
    return readAll(model, intersectSets(sets, selectInstances(model, instances)));
  }
}
