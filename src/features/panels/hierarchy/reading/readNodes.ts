/*
 * Runs a query and turns each row into a node, with a parser that the caller may replace.
 * readNodes streams the rows through a reader and hands each to the parser; the default one checks
 * the key columns first, then builds key, label and flags from the row. Columns that hold JSON go
 * through parseJson, which keeps its latest result at module level, so nodes of different queries
 * can share one parsed object.
 */
import { Guid } from "#core/ids/Guid.ts";
import type { ParseNode } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import type {
  NodeProcessingParams,
  ParentHierarchyNode,
  SourceInstancesNode,
} from "#features/panels/hierarchy/HierarchyNode.ts";
import type { ConcatenatedValue } from "#features/presentation/access/ConcatenatedValue.ts";
import type {
  EntoSqlQueryDef,
  EntoSqlQueryExecutor,
  EntoSqlQueryReaderOptions,
  EntoSqlQueryRow,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";

export interface ReadNodesProps {
  readonly queryExecutor: EntoSqlQueryExecutor;
  readonly query: EntoSqlQueryDef;
  readonly limit?: EntoSqlQueryReaderOptions["limit"];
  readonly parser?: ParseNode;
  readonly parentNode?: ParentHierarchyNode;
}

/** Reads the nodes of a query, in the order of its rows. */
export async function readNodes({
  queryExecutor,
  query,
  limit,
  parser = defaultNodesParser,
  parentNode,
}: ReadNodesProps): Promise<SourceInstancesNode[]> {
  const reader = queryExecutor.createQueryReader(query, {
    rowFormat: "EntoSqlPropertyNames",
    restartToken: `readNodes/${Guid.createValue()}`,
    ...(limit !== undefined && { limit }),
  });
  // Parsers may return a node or a promise. Both are collected without waiting, so slow parsers
  // overlap, and Promise.all gives the nodes in row order; one rejection fails the whole read.
  const nodes: (SourceInstancesNode | Promise<SourceInstancesNode>)[] = [];
  for await (const row of reader) nodes.push(parser(row, parentNode));
  return Promise.all(nodes);
}

/** Reads the columns that `NodesQueryClauseFactory.createSelectClause` writes. */
export function defaultNodesParser(row: EntoSqlQueryRow): SourceInstancesNode {
  if (row.EntoInstanceId === undefined || row.FullClassName === undefined)
    throw new Error("Queries of nodes need the columns of NodesQueryClauseFactory.createSelectClause, or a parseNode");
  const processingParams = parseProcessingParams(row);
  // A HasChildren of 0 gives children: false, while a missing column leaves the property out, so
  // the two can be told apart.
  return {
    key: {
      type: "instances",
      instanceKeys: [{ className: String(row.FullClassName).replace(":", "."), id: String(row.EntoInstanceId) }],
    },
    label: parseInstanceLabel(row.DisplayLabel),
    ...(row.HasChildren !== undefined && { children: Boolean(row.HasChildren) }),
    ...(Boolean(row.AutoExpand) && { autoExpand: true }),
    ...(Boolean(row.SupportsFiltering) && { supportsFiltering: true }),
    ...(typeof row.ExtendedData === "string" && { extendedData: parseJson(row.ExtendedData) }),
    ...(processingParams && { processingParams }),
  };
}

function parseProcessingParams(row: EntoSqlQueryRow): NodeProcessingParams | undefined {
  const { HideIfNoChildren, HideNodeInHierarchy, Grouping } = row;
  if (!HideIfNoChildren && !HideNodeInHierarchy && !Grouping) return undefined;
  return {
    ...(Boolean(HideIfNoChildren) && { hideIfNoChildren: true }),
    ...(Boolean(HideNodeInHierarchy) && { hideInHierarchy: true }),
    ...(typeof Grouping === "string" && { grouping: parseJson(Grouping) }),
  };
}

/**
 * The latest text and its parsed value belong together. Nodes with the same text get the same
 * object, so it must not be changed in place; ModelsTreeDefinition.parseNode spreads it into a new
 * one.
 */
let latestText = "";
let latestValue: Record<string, unknown> = {};

/** Most rows of a query have the same values, and share them. */
function parseJson(text: string): Record<string, unknown> {
  if (text !== latestText) {
    // Parsing comes before latestText is set: if it throws, the pair still matches.
    latestValue = JSON.parse(text) as Record<string, unknown>;
    latestText = text;
  }
  return latestValue;
}

/** A label of several values comes as a JSON list, as `createConcatenatedValueJsonSelector` writes it. */
function parseInstanceLabel(label: unknown): ConcatenatedValue {
  const text = typeof label === "string" ? label : "";
  if (!text.startsWith('[{"value":')) return text;
  try {
    return JSON.parse(text) as ConcatenatedValue;
  } catch {
    // Somebody has called an instance so.
    return text;
  }
}
