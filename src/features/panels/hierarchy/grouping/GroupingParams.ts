/** How groups show. A wish counts when any node in the group has it. */
export interface GroupingOptions {
  /** Leaves the group out when nothing stands beside it. */
  readonly hideIfNoSiblings?: boolean;
  /** Leaves the group out when it has one node only. */
  readonly hideIfOneGroupedNode?: boolean;
  /** Whether the group shows its nodes from the start: always, or when there is one only. */
  readonly autoExpand?: "always" | "single-child";
}

interface LabelGroup {
  /** Only nodes with the same id come together. */
  readonly groupId?: string;
}

/** Brings nodes with equal labels into a group, or makes one node of them. */
export type LabelGroupingParams =
  true | (LabelGroup & GroupingOptions & { readonly action?: "group" }) | (LabelGroup & { readonly action: "merge" });

export interface BaseClassesGroupingParams extends GroupingOptions {
  readonly fullClassNames: readonly string[];
}

export interface PropertyValueRange {
  readonly fromValue: number;
  readonly toValue: number;
  readonly rangeLabel?: string;
}

/** The value of a node by which it is grouped, in itself or by the range that it lies in. */
export interface PropertyGroup {
  readonly propertyName: string;
  readonly propertyValue?: string | number | boolean | null;
  readonly ranges?: readonly PropertyValueRange[];
}

export interface PropertiesGroupingParams extends GroupingOptions {
  /** The class that has the properties, "Schema.Class". */
  readonly propertiesClassName: string;
  /** Each is a level of groups, from the outermost. */
  readonly propertyGroups: readonly PropertyGroup[];
}

/** How a node wants to be grouped with its siblings. */
export interface GroupingParams {
  readonly byBaseClasses?: BaseClassesGroupingParams;
  readonly byClass?: true | GroupingOptions;
  readonly byProperties?: PropertiesGroupingParams;
  readonly byLabel?: LabelGroupingParams;
}
