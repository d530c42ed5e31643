import type {
  ParentHierarchyNode,
  ProcessedHierarchyNode,
  ProcessedNode,
  SourceGenericNode,
  SourceInstancesNode,
} from "#features/panels/hierarchy/HierarchyNode.ts";
import type { EntoSqlQueryDef, EntoSqlQueryRow } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";

/** One level of a tree, as it is asked for. */
export interface DefineHierarchyLevelProps {
  /** The node that the level lies below; none for the root level. Never a group. */
  readonly parentNode: ParentHierarchyNode | undefined;
  readonly instanceFilter?: GenericInstanceFilter;
  /** How many nodes the level may have. */
  readonly hierarchyLevelSizeLimit?: number | "unbounded";
}

/** A node that needs no query. */
export interface GenericHierarchyNodeDefinition {
  readonly node: SourceGenericNode;
}

/** Nodes of instances, one for each row. `createNodesQueryClauseFactory` writes the columns. */
export interface InstanceNodesQueryDefinition {
  /** The class that all instances are of, "Schema.Class". */
  readonly fullClassName: string;
  readonly query: EntoSqlQueryDef;
  /** How many rows there may be unless the level is asked for with a limit: more than usual where they come in groups. */
  readonly limit?: number;
}

export type HierarchyNodesDefinition = GenericHierarchyNodeDefinition | InstanceNodesQueryDefinition;

export const HierarchyNodesDefinition = {
  isGenericNode: (definition: HierarchyNodesDefinition): definition is GenericHierarchyNodeDefinition =>
    "node" in definition,
  isInstanceNodesQuery: (definition: HierarchyNodesDefinition): definition is InstanceNodesQueryDefinition =>
    "query" in definition,
} as const;

export type HierarchyLevelDefinition = readonly HierarchyNodesDefinition[];

/** Makes a node of a row. */
export type ParseNode = (
  row: EntoSqlQueryRow,
  parentNode: ParentHierarchyNode | undefined,
) => SourceInstancesNode | Promise<SourceInstancesNode>;

/** Says which nodes a tree has. */
export interface HierarchyDefinition {
  defineHierarchyLevel(props: DefineHierarchyLevelProps): Promise<HierarchyLevelDefinition>;
  /** `defaultNodesParser` unless the definition has its own. */
  readonly parseNode?: ParseNode;
  /** Changes a node before it is grouped, or leaves it out. */
  preProcessNode?(node: ProcessedNode): Promise<ProcessedNode | undefined>;
  /** Changes a node before the tree gets it. */
  postProcessNode?(node: ProcessedHierarchyNode): Promise<ProcessedHierarchyNode>;
}
