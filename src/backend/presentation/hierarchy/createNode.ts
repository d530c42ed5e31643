import type { FoundInstance } from "#backend/presentation/labels/readInstances.ts";
import { createLabel } from "#backend/presentation/labels/readLabels.ts";
import type { GroupProps, LevelProps, NodeProps } from "#common/presentation/NodeProps.ts";
import type { FixedNodeSpecification } from "#common/presentation/Ruleset.ts";

/** Where nodes stand in a tree. */
export interface NodePlace {
  /** The path of the node that they are below. */
  readonly parentPath: readonly string[];
  /** The number of their specification. */
  readonly number: number;
}

/** What a node has below it. */
export interface NodeChildren {
  readonly hasChildren: boolean;
  readonly supportsFiltering: boolean;
}

// The members of keys come in the same order each time: equal keys are equal texts.

export function createInstanceNode(
  place: NodePlace,
  { id, className, label }: FoundInstance,
  { specification }: LevelProps,
  children: NodeChildren,
): NodeProps {
  const pathFromRoot = createPath(place, id);
  return {
    ...specification.node,
    key: { type: "instances", pathFromRoot, instanceKeys: [{ className, id }] },
    label: createLabel(label),
    ...children,
  };
}

export function createGroupNode(
  place: NodePlace,
  group: GroupProps,
  { label, count }: { readonly label: string; readonly count: number },
  level: LevelProps,
): NodeProps {
  const value = group.type === "class" ? group.className : group.type === "label" ? group.label : group.value;
  const { specification, parent, except, filters, groups } = level;
  return {
    key: {
      type: group.type,
      pathFromRoot: createPath(place, value),
      groupedInstancesCount: count,
      level: {
        specification,
        ...(parent && { parent }),
        ...(except && { except }),
        filters,
        groups: [...groups, group],
      },
    },
    label: { displayValue: label, rawValue: label, typeName: "string" },
    hasChildren: true,
    supportsFiltering: true,
  };
}

export function createFixedNode(
  place: NodePlace,
  specification: FixedNodeSpecification,
  children: NodeChildren,
): NodeProps {
  const { nodeId, label, node } = specification;
  return {
    ...node,
    key: { type: "fixed", pathFromRoot: createPath(place, nodeId), nodeId },
    label: { displayValue: label, rawValue: label, typeName: "string" },
    ...children,
  };
}

/** "/" joins the steps of a path. A step without a value is that of the instances which have none. */
function createPath({ parentPath, number }: NodePlace, value: string | number | boolean | null): string[] {
  const text = value === null ? "" : `:${String(value).replaceAll("%", "%25").replaceAll("/", "%2F")}`;
  return [...parentPath, `${number}${text}`];
}
