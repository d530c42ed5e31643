/*
 * Builds the handlers that put nodes under classes: one for their own classes, and one for each
 * base class that nodes name in their grouping parameters. A handler splits the nodes it gets into
 * groups and a rest, and the rest is what a later handler can still take, so the order of the base
 * classes decides how the groups nest. The key of the parent node tells which classes are already
 * used up, and this ends the nesting.
 */
import { HierarchyNodeKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import { getClass } from "#features/presentation/access/getClass.ts";
import { createMainThreadReleaseOnTimePassedHandler } from "#features/presentation/access/releaseMainThread.ts";
import type { EntoClassImpl } from "#features/presentation/access/schemaMetadata.ts";
import {
  type GroupingContext,
  type GroupingHandler,
  getClassName,
  type InstancesNode,
  type NodeGroup,
} from "./NodeGroup.ts";

/** Groups nodes by their own classes. */
export function createClassGroupingHandler({ varnixAccess, parentNode }: GroupingContext): GroupingHandler {
  const parentClass = parentNode && HierarchyNodeKey.isClassGrouping(parentNode.key) && parentNode.key.className;
  return {
    groupingType: "byClass",
    async group(nodes) {
      // Within the group of a class, its own nodes stay as they are; without the second check they
      // would get the same group again on each level below.
      const isGrouped = (node: InstancesNode) =>
        Boolean(node.processingParams?.grouping?.byClass) && getClassName(node) !== parentClass;
      const byClass = Map.groupBy(nodes.filter(isGrouped), getClassName);
      const grouped = await Promise.all(
        Array.from(byClass, async ([className, members]) =>
          createClassGroup(await getClass(varnixAccess, className), members),
        ),
      );
      return { grouped, ungrouped: nodes.filter((node) => !isGrouped(node)) };
    },
  };
}

/** Makes a handler for each base class by which nodes want to be grouped, those of base classes first. */
export async function createBaseClassGroupingHandlers(
  { varnixAccess, parentNode }: GroupingContext,
  nodes: readonly InstancesNode[],
): Promise<GroupingHandler[]> {
  const names = new Set(nodes.flatMap((node) => getBaseClassNames(node)));
  if (names.size === 0) return [];
  const classes = await Promise.all(Array.from(names, (name) => getClass(varnixAccess, name)));
  const sorted = await sortByBaseClasses(
    classes.filter((found) => found.isEntityClass() || found.isRelationshipClass()),
  );
  return skipGroupedClasses(sorted, parentNode).map((baseClass) => ({
    groupingType: "byBaseClasses",
    async group(candidates) {
      const members: InstancesNode[] = [];
      const ungrouped: InstancesNode[] = [];
      const release = createMainThreadReleaseOnTimePassedHandler();
      for (const node of candidates) {
        // A name may be written with a colon, but is compared with a dot. The derivation is asked
        // last, so only for nodes that name this base class.
        const isGrouped =
          getBaseClassNames(node).some((name) => name.replace(":", ".") === baseClass.fullName) &&
          (await varnixAccess.classDerivesFrom(getClassName(node), baseClass.fullName));
        (isGrouped ? members : ungrouped).push(node);
        await release();
      }
      return { grouped: members.length > 0 ? [createClassGroup(baseClass, members)] : [], ungrouped };
    },
  }));
}

/** Within the group of a base class, only those after it are left. */
function skipGroupedClasses(classes: EntoClassImpl[], parentNode: GroupingContext["parentNode"]): EntoClassImpl[] {
  if (!parentNode || !HierarchyNodeKey.isClassGrouping(parentNode.key)) return classes;
  const { className } = parentNode.key;
  const index = classes.findIndex(({ fullName }) => fullName === className);
  // With the classes [Part, Wall], the group of Part leaves [Wall], and that of Wall leaves none.
  // A parent class outside the list counts as one grouped by own class, which comes after all base
  // classes.
  return index < 0 ? [] : classes.slice(index + 1);
}

/** Puts each class behind all that it derives from. */
async function sortByBaseClasses(classes: readonly EntoClassImpl[]): Promise<EntoClassImpl[]> {
  const sorted: EntoClassImpl[] = [];
  for (const next of classes) {
    // The class goes right behind the last sorted one that it derives from, or to the front. Given
    // [Wall, Part], Part doesn't derive from Wall, so it moves to index 0.
    let index = sorted.length;
    while (index > 0 && !(await next.is(sorted[index - 1]))) index--;
    sorted.splice(index, 0, next);
  }
  return sorted;
}

function getBaseClassNames(node: InstancesNode): readonly string[] {
  return node.processingParams?.grouping?.byBaseClasses?.fullClassNames ?? [];
}

function createClassGroup({ fullName, label, name }: EntoClassImpl, nodes: InstancesNode[]): NodeGroup {
  return { key: { type: "class-grouping", className: fullName }, label: label || name, nodes };
}
