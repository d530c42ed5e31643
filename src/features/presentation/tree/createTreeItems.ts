import type { InstanceFilterDefinition } from "#common/presentation/InstanceFilterDefinition.ts";
import type { NodeProps } from "#common/presentation/NodeProps.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { createInstanceFilterDefinition } from "#features/presentation/filter/definition/createInstanceFilterDefinition.ts";
import { createFilterClassExpression, wrap } from "#features/presentation/filter/definition/writeFilterExpression.ts";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import { NodeKey } from "#features/presentation/keys/Key.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { HierarchyRequestOptions } from "#features/presentation/requests/PresentationManager.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import { isPresentationTreeNodeItem, type PresentationTreeNodeItem } from "./PresentationTreeNodeItem.ts";

/** Makes the items of a level, which then can be filtered one by one. */
export async function createTreeItems(
  nodes: AsyncIterable<NodeProps>,
  baseOptions: HierarchyRequestOptions,
  createItem: (node: NodeProps, parentId?: string) => PresentationTreeNodeItem,
  parentItem?: TreeNodeItem,
): Promise<PresentationTreeNodeItem[]> {
  const inherited = getLevelFilters(parentItem);
  const items: PresentationTreeNodeItem[] = [];
  for await (const node of nodes) {
    const item = createItem(node, parentItem?.id);
    const filtering = {
      descriptor: () => loadLevelDescriptor(node, baseOptions),
      // An instance begins a level of its own.
      ancestorFilters: NodeKey.isGroupingNodeKey(item.key) ? inherited : [],
    };
    items.push(node.supportsFiltering ? { ...item, filtering } : item);
  }
  return items;
}

async function loadLevelDescriptor({ key, label }: NodeProps, baseOptions: HierarchyRequestOptions) {
  const descriptor = await Presentation.presentation.getNodesDescriptor({ ...baseOptions, parentKey: key });
  if (descriptor) return descriptor;
  const message = `Failed to get descriptor for node - ${label.displayValue}`;
  throw new PresentationError(PresentationStatus.Error, message);
}

/** The filters that hold for the level below an item, from the outermost. */
function getLevelFilters(item: TreeNodeItem | undefined): readonly PresentationInstanceFilterInfo[] {
  if (!item || !isPresentationTreeNodeItem(item) || !item.filtering) return [];
  const { ancestorFilters, active } = item.filtering;
  return active ? [...ancestorFilters, active] : ancestorFilters;
}

/** Returns what a request for the level below an item says of its filters. All of them have to hold. */
export async function getFilterDefinition(
  varnix: VarnixConnection,
  parentItem: TreeNodeItem | undefined,
): Promise<InstanceFilterDefinition | undefined> {
  const infos = getLevelFilters(parentItem);
  if (infos.length <= 1) return infos[0] && createInstanceFilterDefinition(infos[0], varnix);
  const conditions = infos.flatMap(({ filter }) => filter ?? []);
  const rules = conditions.length > 0 && { filter: { operator: "and", conditions } as const };
  const definition = await createInstanceFilterDefinition({ ...rules, usedClasses: [] }, varnix);
  // An instance has to be of the classes of each filter: one that leaves only walls leaves no slabs of one further up.
  const classTests = infos.map(({ usedClasses }) => createFilterClassExpression(usedClasses.map(({ name }) => name)));
  const expression = [...new Set([definition.expression, ...classTests])].map(wrap).join(" AND ");
  return { ...definition, expression };
}
