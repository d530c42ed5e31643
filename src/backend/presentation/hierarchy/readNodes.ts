/*
 * Reads or counts the nodes of one level. openLists turns the parent key and filter into lists
 * whose counts are known at once and whose nodes are made on demand. readNodes spreads a page over
 * these lists, while countNodes only adds up the counts. Both go through openLists, so the size
 * limit and the total are the same for them.
 */
import { type FoundInstance, readInstances } from "#backend/presentation/labels/readInstances.ts";
import { dividePage } from "#backend/presentation/queries/dividePage.ts";
import { countClasses, type InstanceSet } from "#backend/presentation/queries/InstanceSet.ts";
import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import type { LevelProps, NodeProps } from "#common/presentation/NodeProps.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { maxItemsOfAnswer, type NodesRequest, type Paged } from "#common/presentation/PresentationRequests.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { createFixedNode, createInstanceNode, type NodePlace } from "./createNode.ts";
import { findChildren, findFixedChildren } from "./findChildren.ts";
import { findLevelParts, type LevelPart } from "./findLevelParts.ts";
import { readGroups } from "./readGroups.ts";
import { selectLevel } from "./selectLevel.ts";

/** Reads the nodes of a page below a node, as many as an answer may have. */
export async function readNodes(context: RulesetContext, request: NodesRequest): Promise<Paged<NodeProps>> {
  const lists = await openLists(context, request);
  const counts = lists.map(({ count }) => count);
  // A page can cross lists: with counts of 1 and 6, the first three nodes are the one of the first
  // list and two of the second.
  const parts = dividePage(counts, maxItemsOfAnswer, request.paging);
  const items = await Promise.all(parts.map(({ index, start, size }) => lists[index].read(start, size)));
  return { total: sum(counts), items: items.flat() };
}

/**
 * Makes no instance nodes, but still throws when the level is larger than the limit.
 */
export async function countNodes(context: RulesetContext, request: NodesRequest): Promise<number> {
  return sum((await openLists(context, request)).map(({ count }) => count));
}

/** Nodes that follow each other, and are read when they are wanted. */
interface NodeList {
  readonly count: number;
  /**
   * The start is relative to this list, not to the level.
   */
  readonly read: (start: number, size: number) => Promise<readonly NodeProps[]>;
}

async function openLists(
  context: RulesetContext,
  { parentKey, instanceFilter, sizeLimit }: NodesRequest,
): Promise<NodeList[]> {
  const parts = findLevelParts(context, parentKey, instanceFilter);
  // Promise.all keeps the order of the parts, which is the order of the nodes in the level.
  const lists = (await Promise.all(parts.map((part) => openPart(context, part)))).flat();
  const total = sum(lists.map(({ count }) => count));
  // Comparing with undefined lets a limit of 0 count as a limit. A total equal to the limit is
  // accepted.
  if (sizeLimit !== undefined && total > sizeLimit)
    throw new PresentationError(
      PresentationStatus.ResultSetTooLarge,
      `The level has ${total} nodes, more than ${sizeLimit}`,
    );
  return lists;
}

async function openPart(context: RulesetContext, { place, fixed, level }: LevelPart): Promise<NodeList[]> {
  if (fixed) {
    // The children are looked up only when the node is read, so counting doesn't need them.
    const readNode = async () => [createFixedNode(place, fixed, await findFixedChildren(context, fixed))];
    return [{ count: 1, read: readNode }];
  }
  const sets = await selectLevel(context.model, level);
  // The number of groups already opened picks the next grouping. With [class, property] it is the
  // class at first, the property inside a class group, and nothing after that, so instances
  // follow.
  const grouping = level.specification.groupBy?.at(level.groups.length);
  if (grouping) {
    const groups = await readGroups(context, place, level, sets, grouping);
    // Groups can't be counted without finding them, so all are read now and a page is just a
    // slice.
    return [{ count: groups.length, read: async (start, size) => groups.slice(start, start + size) }];
  }
  return Promise.all(sets.map((set) => openInstances(context, place, level, set)));
}

/** Up to this number, "Wall 2" comes before "Wall 10". SQLite can't order so, and all of them have to be read. */
const maxSorted = 10_000;

async function openInstances(
  context: RulesetContext,
  place: NodePlace,
  level: LevelProps,
  set: InstanceSet,
): Promise<NodeList> {
  const { model, locale } = context;
  const count = sum([...(await countClasses(model, set)).values()]);
  const readPage = async (start: number, size: number): Promise<readonly FoundInstance[]> => {
    // Above the limit only the page is read, in the order of the query. Exactly 10,000 are still
    // sorted here.
    if (count > maxSorted) return readInstances(model, set, { start, size });
    const { compare } = new Intl.Collator(locale, { numeric: true });
    const all = await readInstances(model, set, { start: 0, size: count });
    // Sorting has to come before slicing, or each page would be ordered only within itself.
    return all.sort((a, b) => compare(a.label, b.label)).slice(start, start + size);
  };
  return {
    count,
    async read(start, size) {
      const instances = await readPage(start, size);
      // One call covers the whole page and gives a function that answers for each instance.
      const children = await findChildren(context, instances);
      return instances.map((instance) => createInstanceNode(place, instance, level, children(instance)));
    },
  };
}

function sum(counts: readonly number[]): number {
  return counts.reduce((total, count) => total + count, 0);
}
