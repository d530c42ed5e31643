import type { InstanceKeyProps } from "#common/presentation/KeySetProps.ts";
import type { GroupingNodeKeyProps, InstancesNodeKeyProps, NodeKeyProps } from "#common/presentation/NodeProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";

export type InstanceKey = InstanceKeyProps;
export type NodeKey = NodeKeyProps;

/** What the records of elements, models and aspects have in common. */
export interface EntityKeyProps {
  readonly classFullName: string;
  readonly id?: Id64String;
}

/** Names something that people can select, and that requests can be about. */
export type Key = EntityKeyProps | InstanceKey | NodeKey;

export const Key = {
  isEntityProps: (key: unknown): key is EntityKeyProps => isObject(key) && "classFullName" in key && "id" in key,
  isInstanceKey: (key: unknown): key is InstanceKey => isObject(key) && "className" in key && "id" in key,
  isNodeKey: (key: unknown): key is NodeKey => isObject(key) && "type" in key && "pathFromRoot" in key,
} as const;

export const NodeKey = {
  isInstancesNodeKey: (key: NodeKey): key is InstancesNodeKeyProps => key.type === "instances",
  isGroupingNodeKey: (key: NodeKey): key is GroupingNodeKeyProps => "groupedInstancesCount" in key,
  /** Names the node within its tree. */
  getIdentifier: (key: NodeKey): string => key.pathFromRoot.join("/"),
} as const;

function isObject(value: unknown): value is object {
  return typeof value === "object" && value !== null;
}
