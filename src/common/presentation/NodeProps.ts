import type { InstanceFilterDefinition } from "./InstanceFilterDefinition.ts";
import type { InstanceKeyProps } from "./KeySetProps.ts";
import type { LabelDefinition } from "./LabelDefinition.ts";
import type { InstanceNodeSpecification, NodeMembers } from "./Ruleset.ts";

export interface NodeStyleProps {
  readonly isBold?: boolean;
  readonly isItalic?: boolean;
  /** As CSS writes colours. */
  readonly color?: string;
  readonly backgroundColor?: string;
}

/** The group that a level lies in. */
export type GroupProps =
  | { readonly type: "class"; readonly className: string }
  | {
      readonly type: "property";
      readonly property: string;
      /** `null` for the instances without a value. */
      readonly value: string | number | boolean | null;
    }
  | { readonly type: "label"; readonly label: string };

/** All that it takes to read the instances of a level again, whatever ruleset it came from. */
export interface LevelProps {
  readonly specification: InstanceNodeSpecification;
  /** The instance that the level lies below; none at the root. */
  readonly parent?: InstanceKeyProps;
  /** What stands before the level below the same parent: an instance comes once. */
  readonly except?: readonly InstanceNodeSpecification[];
  readonly filters: readonly InstanceFilterDefinition[];
  /** From the outermost. */
  readonly groups: readonly GroupProps[];
}

interface NodeKeyMembers {
  /** Names the node: one text for each step from the root. */
  readonly pathFromRoot: readonly string[];
}

/** The node of one instance. */
export interface InstancesNodeKeyProps extends NodeKeyMembers {
  readonly type: "instances";
  readonly instanceKeys: readonly InstanceKeyProps[];
}

/** A node that represents several instances with something in common. */
export interface GroupingNodeKeyProps extends NodeKeyMembers {
  readonly type: "class" | "property" | "label";
  readonly groupedInstancesCount: number;
  /** The level inside the group. */
  readonly level: LevelProps;
}

/** A node that the ruleset names. */
export interface FixedNodeKeyProps extends NodeKeyMembers {
  readonly type: "fixed";
  readonly nodeId: string;
}

/** Equal nodes have equal keys, also as JSON texts: the members always come in the same order. */
export type NodeKeyProps = InstancesNodeKeyProps | GroupingNodeKeyProps | FixedNodeKeyProps;

export interface NodeProps extends NodeMembers {
  readonly key: NodeKeyProps;
  readonly label: LabelDefinition;
  readonly hasChildren: boolean;
  /** Whether the level below takes an `instanceFilter`. */
  readonly supportsFiltering: boolean;
}

/** A node with those below it that lead to what was looked for. */
export interface NodePathElementProps {
  readonly node: NodeProps;
  readonly children: readonly NodePathElementProps[];
}
