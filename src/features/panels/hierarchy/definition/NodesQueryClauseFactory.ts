import type { EntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import type { EntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import type { EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import {
  type CreateInstanceLabelSelectClauseProps,
  createFundoInstanceLabelSelectClauseFactory,
  type InstanceLabelSelectClauseFactory,
} from "#features/presentation/access/InstanceLabelSelectClauseFactory.ts";
import { createTextLiteral } from "#features/presentation/access/valueSelectors.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import { createInstanceFilterClauses, type InstanceFilterClauses } from "./createInstanceFilterClauses.ts";
import {
  createGroupingSelector,
  createJsonSelector,
  type GroupingSelectorProps,
  serialize,
} from "./groupingSelectors.ts";

interface Selector {
  /** An expression that gives the value for each row. */
  readonly selector: string;
}

/** What the nodes of a query are like. */
export interface NodeSelectClauseProps {
  readonly entoClassId: Selector;
  readonly entoInstanceId: Selector;
  /** A text, an expression, or what instances of a class are called. */
  readonly nodeLabel: string | Selector | Pick<CreateInstanceLabelSelectClauseProps, "classAlias" | "className">;
  /**
   * Whether the node has children. Where a query says it for all rows at once, with `EXISTS`, nobody has to ask for the
   * children of each node.
   */
  readonly hasChildren?: boolean | Selector;
  readonly autoExpand?: boolean | Selector;
  readonly supportsFiltering?: boolean | Selector;
  readonly hideIfNoChildren?: boolean | Selector;
  readonly hideNodeInHierarchy?: boolean | Selector;
  readonly extendedData?: Readonly<Record<string, string | number | boolean | Selector>>;
  readonly grouping?: GroupingSelectorProps;
}

export interface CreateFilterClausesProps {
  readonly filter?: GenericInstanceFilter;
  /** The class that the query reads, with what it calls it. */
  readonly contentClass: { readonly fullName: string; readonly alias: string };
}

/** Writes what all queries for nodes have in common. */
export interface NodesQueryClauseFactory {
  /** Writes the columns that `defaultNodesParser` reads. */
  createSelectClause(props: NodeSelectClauseProps): Promise<string>;
  /** Writes the clauses that leave the instances which a filter wants. */
  createFilterClauses(props: CreateFilterClausesProps): Promise<InstanceFilterClauses>;
}

export interface NodesQueryClauseFactoryProps {
  readonly varnixAccess: EntoSchemaProvider & EntoClassHierarchyInspector & Partial<EntoSqlQueryExecutor>;
  /** Labels instances: by their names unless this says otherwise. */
  readonly instanceLabelSelectClauseFactory?: InstanceLabelSelectClauseFactory;
}

export function createNodesQueryClauseFactory({
  varnixAccess,
  instanceLabelSelectClauseFactory = createFundoInstanceLabelSelectClauseFactory({
    classHierarchyInspector: varnixAccess,
  }),
}: NodesQueryClauseFactoryProps): NodesQueryClauseFactory {
  const createLabelSelector = async (label: NodeSelectClauseProps["nodeLabel"]): Promise<string> => {
    if (typeof label === "string") return createTextLiteral(label);
    return "selector" in label ? label.selector : instanceLabelSelectClauseFactory.createSelectClause(label);
  };
  return {
    async createSelectClause(props) {
      const { nodeLabel, extendedData, grouping } = props;
      const columns: (readonly [name: string, selector: string | undefined])[] = [
        ["FullClassName", `ento_classname(${props.entoClassId.selector}, 's.c')`],
        ["EntoInstanceId", props.entoInstanceId.selector],
        ["DisplayLabel", await createLabelSelector(nodeLabel)],
        ["HasChildren", toSelector(props.hasChildren)],
        ["AutoExpand", toSelector(props.autoExpand)],
        ["SupportsFiltering", toSelector(props.supportsFiltering)],
        ["HideIfNoChildren", toSelector(props.hideIfNoChildren)],
        ["HideNodeInHierarchy", toSelector(props.hideNodeInHierarchy)],
        [
          "ExtendedData",
          extendedData &&
            serialize(
              Object.entries(extendedData).map(([key, value]) => ({ key, selector: createJsonSelector(value) })),
            ),
        ],
        ["Grouping", grouping && createGroupingSelector(grouping)],
      ];
      return columns
        .flatMap(([name, selector]) => (selector === undefined ? [] : [`${selector} AS [${name}]`]))
        .join(", ");
    },
    createFilterClauses: (props) => createInstanceFilterClauses(varnixAccess, props),
  };
}

function toSelector(value: boolean | Selector | undefined): string | undefined {
  if (typeof value === "boolean") return value ? "1" : "0";
  return value?.selector;
}
