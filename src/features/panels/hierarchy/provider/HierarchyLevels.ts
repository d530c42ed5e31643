/*
 * Turns the level definitions of a tree into finished, sorted nodes. A request goes through
 * reading, preprocessing and grouping in `process`, then through `finish`, which looks for
 * children, postprocesses and sorts. Levels are kept as promises, so requests that overlap share
 * one read, and a failed level is forgotten again. Groups keep their nodes at hand, keyed by the
 * very object that was handed out. Looking for children repeats the first steps one level down,
 * behind the queries people wait for.
 */
import type { HierarchyDefinition } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import { HierarchyNodesDefinition } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import { groupNodes } from "#features/panels/hierarchy/grouping/groupNodes.ts";
import type { GroupingTexts } from "#features/panels/hierarchy/grouping/NodeGroup.ts";
import {
  HierarchyNode,
  type ParentHierarchyNode,
  type ProcessedGroupingNode,
  type ProcessedHierarchyNode,
  type ProcessedNode,
  type SourceGenericNode,
  type SourceInstancesNode,
} from "#features/panels/hierarchy/HierarchyNode.ts";
import {
  createHierarchyNodeId,
  type HierarchyNodeKey,
  type VarnixInstanceKey,
} from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { GetHierarchyNodesProps } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { filterQueryByInstanceKeys } from "#features/panels/hierarchy/reading/filterQueryByInstanceKeys.ts";
import { RowsLimitExceededError } from "#features/panels/hierarchy/reading/RowsLimitExceededError.ts";
import { readNodes } from "#features/panels/hierarchy/reading/readNodes.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import { formatConcatenatedValue, type ValueFormatter } from "#features/presentation/access/ConcatenatedValue.ts";
import { HierarchyCache } from "./HierarchyCache.ts";
import { mapInSlices, sortInSlices } from "./inSlices.ts";
import type { QueryScheduler } from "./QueryScheduler.ts";

export interface HierarchyLevelsProps {
  readonly varnixAccess: VarnixAccess;
  readonly definition: HierarchyDefinition;
  /**
   * Shared with the levels that come before and after these, so that the bound on running queries
   * holds across a change of levels.
   */
  readonly queries: QueryScheduler;
  readonly valueFormatter: ValueFormatter;
  readonly localizedStrings: GroupingTexts;
  /** How many levels are kept. */
  readonly cacheSize: number;
  /** Says when nobody wants the levels any more. */
  readonly signal: AbortSignal;
}

type Level = Promise<readonly HierarchyNode[]>;

/**
 * The nodes are processed but not finished: they may still lack an answer on children until the
 * group is opened, which fills `level`.
 */
interface GroupContent {
  readonly nodes: readonly ProcessedNode[];
  level?: Level;
}

/** A level as definitions see it: below a node that is no group, or below none. */
interface LevelRequest extends Pick<GetHierarchyNodesProps, "instanceFilter" | "hierarchyLevelSizeLimit"> {
  readonly parentNode: ParentHierarchyNode | undefined;
  /** What the nodes have as `parentKeys`. */
  readonly parentKeys: readonly HierarchyNodeKey[];
  /** Only these are wanted. */
  readonly instanceKeys?: readonly VarnixInstanceKey[];
  /** Whether people wait for it. */
  readonly isUrgent: boolean;
}

/**
 * Digits compare as numbers: "Item 2" comes before "Item 10".
 */
const collator = new Intl.Collator(undefined, { numeric: true });

/** The levels of a tree for as long as its definition and the model stay the same. */
export class HierarchyLevels {
  private readonly props: HierarchyLevelsProps;
  private readonly cache: HierarchyCache<Level>;
  /** What is in the groups that were handed out: nothing has to be read again to open them. */
  private readonly groups = new WeakMap<HierarchyNode, GroupContent>();

  constructor(props: HierarchyLevelsProps) {
    this.props = props;
    // One variation per node: a level with another filter or limit pushes out the former one,
    // while the main level stays.
    this.cache = new HierarchyCache(props.cacheSize, 1);
  }

  getNodes(props: GetHierarchyNodesProps): Level {
    const { parentNode, instanceFilter, hierarchyLevelSizeLimit, ignoreCache } = props;
    // Found by identity. A copy of a group, or a group from earlier levels, isn't in the map and
    // is read again through its instance keys.
    const group = parentNode && !ignoreCache && this.groups.get(parentNode);
    if (group) return this.getNodesOfGroup(group, parentNode);
    const nodeId = parentNode ? createHierarchyNodeId(parentNode) : "";
    const isVaried = instanceFilter !== undefined || hierarchyLevelSizeLimit !== undefined;
    // A limit of 50 without a filter gives "[null,50]". With neither, the level is the main value
    // of its node.
    const variation = isVaried ? JSON.stringify([instanceFilter, hierarchyLevelSizeLimit]) : undefined;
    const known = ignoreCache ? undefined : this.cache.get(nodeId, variation);
    if (known) return known;
    const level = this.process(toLevelRequest(props), parentNode).then((nodes) => this.finish(nodes));
    // Stored before it settles, so that a second request in the meantime gets the same promise.
    // With `ignoreCache` the new level replaces the kept one.
    this.cache.set(nodeId, variation, level);
    // The caller still sees the failure through `level`. Passing `level` along protects a newer
    // one that was stored under the same key meanwhile.
    level.catch(() => this.cache.delete(nodeId, variation, level));
    return level;
  }

  private getNodesOfGroup(group: GroupContent, parentNode: HierarchyNode): Level {
    if (!group.level) {
      // Grouping goes on from this group as the parent, so its nodes can end up in further groups.
      // No query is needed for the nodes themselves.
      group.level = this.group(group.nodes, parentNode).then((nodes) => this.finish(nodes));
      // The next one who asks tries again.
      group.level.catch(() => delete group.level);
    }
    return group.level;
  }

  async getInstanceKeys(props: GetHierarchyNodesProps): Promise<readonly VarnixInstanceKey[]> {
    const { parentNode } = props;
    if (parentNode && HierarchyNode.isGroupingNode(parentNode)) return parentNode.groupedInstanceKeys;
    // Stops before `finish`, as keys need neither sorting nor a look for children. The result
    // isn't taken from the cache or put there.
    const nodes = await this.process(toLevelRequest(props), parentNode);
    return nodes.flatMap((node) => {
      if ("groupedInstanceKeys" in node) return node.groupedInstanceKeys;
      return HierarchyNode.isInstancesNode(node) ? node.key.instanceKeys : [];
    });
  }

  // The steps from the definition of a level to its nodes

  private async process(
    request: LevelRequest,
    parentNode: HierarchyNode | ParentHierarchyNode | undefined,
  ): Promise<ProcessedHierarchyNode[]> {
    const sources = await this.readSources(request);
    // Each source is preprocessed as soon as it arrives, yet the nodes keep the order of the
    // definitions. One failure fails the level.
    const nodes = await Promise.all(sources.map(async (source) => this.preProcess(await source, request)));
    return this.group(nodes.flat(), parentNode);
  }

  private group(
    nodes: readonly ProcessedHierarchyNode[],
    parentNode: HierarchyNode | ParentHierarchyNode | undefined,
  ): Promise<ProcessedHierarchyNode[]> {
    const { varnixAccess, valueFormatter, localizedStrings } = this.props;
    return groupNodes(nodes, { varnixAccess, valueFormatter, localizedStrings, parentNode });
  }

  /** Starts all queries of a level. */
  private async readSources(
    request: LevelRequest,
  ): Promise<readonly (SourceGenericNode[] | Promise<SourceInstancesNode[]>)[]> {
    const { varnixAccess, definition, queries, signal } = this.props;
    const { instanceFilter, hierarchyLevelSizeLimit, instanceKeys, isUrgent } = request;
    const parentNode = request.parentNode && this.ownParent(request.parentNode);
    if (parentNode === "foreign") return [];
    const definitions = await definition.defineHierarchyLevel({ parentNode, instanceFilter, hierarchyLevelSizeLimit });
    // The promises stay inside an array, so awaiting this method waits for the definitions but not
    // for the rows.
    return definitions.map((level) => {
      // Instance keys are given when a group is read again. Groups are narrowed by instances, so
      // generic nodes have no place there.
      if (HierarchyNodesDefinition.isGenericNode(level)) return instanceKeys ? [] : [level.node];
      const query = instanceKeys ? filterQueryByInstanceKeys(level.query, instanceKeys) : level.query;
      const read = () => {
        // Checked when the query gets its turn, which may be long after it was queued. A query
        // that already runs isn't stopped by the signal.
        signal.throwIfAborted();
        // A limit in the request wins over that of the definition: with 500 asked for and 100
        // defined, 500 is passed on.
        return readNodes({
          queryExecutor: varnixAccess,
          query,
          limit: hierarchyLevelSizeLimit ?? level.limit,
          parser: definition.parseNode,
          parentNode,
        });
      };
      return queries.run(read, isUrgent);
    });
  }

  /** Trees can hold nodes of several models: each provider knows only its own. */
  private ownParent(node: ParentHierarchyNode): ParentHierarchyNode | "foreign" {
    const { varnixKey } = this.props.varnixAccess;
    const { key } = node;
    // A generic key without a source counts as the provider's own.
    if (key.type === "generic") return (key.source ?? varnixKey) === varnixKey ? node : "foreign";
    const instanceKeys = key.instanceKeys.filter((instance) => (instance.varnixKey ?? varnixKey) === varnixKey);
    if (instanceKeys.length === key.instanceKeys.length) return node;
    // Of three keys with two from this model, a copy with those two goes on. With none left the
    // node is foreign and its level is empty.
    return instanceKeys.length > 0 ? { ...node, key: { ...key, instanceKeys } } : "foreign";
  }

  private async preProcess(
    sources: readonly (SourceGenericNode | SourceInstancesNode)[],
    request: LevelRequest,
  ): Promise<ProcessedHierarchyNode[]> {
    return (await mapInSlices(sources, (source) => this.preProcessNode(source, request))).flat();
  }

  /** Returns the node; none when it is left out, and its children when these stand in its place. */
  private async preProcessNode(
    source: SourceGenericNode | SourceInstancesNode,
    request: LevelRequest,
  ): Promise<readonly ProcessedHierarchyNode[]> {
    const { definition } = this.props;
    const formatted = await this.toProcessedNode(source, request.parentKeys);
    const node = definition.preProcessNode ? await definition.preProcessNode(formatted) : formatted;
    if (!node) return [];
    const { hideIfNoChildren, hideInHierarchy } = node.processingParams ?? {};
    // The key of the hidden node stays in the `parentKeys` of its children. Filter, limit and
    // urgency carry over, but the instance keys must go: they narrow the level of the hidden node,
    // not the one below it.
    if (hideInHierarchy) return this.process({ ...request, ...asParent(node), instanceKeys: undefined }, node);
    if (!hideIfNoChildren) return [node];
    // An answer from the definition spares the query. `children: true` is noted down so that
    // `finishNode` doesn't ask a second time.
    return (node.children ?? (await this.hasNodes(node))) ? [{ ...node, children: true }] : [];
  }

  private async toProcessedNode(
    source: SourceGenericNode | SourceInstancesNode,
    parentKeys: readonly HierarchyNodeKey[],
  ): Promise<ProcessedNode> {
    const { varnixAccess, valueFormatter } = this.props;
    const { varnixKey } = varnixAccess;
    const label = await formatConcatenatedValue({ value: source.label, valueFormatter });
    if (typeof source.key === "string")
      return { ...source, label, parentKeys, key: { type: "generic", id: source.key, source: varnixKey } };
    // The model is written into each key, which lets `ownParent` recognise the node when it comes
    // back as a parent.
    const instanceKeys = source.key.instanceKeys.map((key) => ({ ...key, varnixKey }));
    return { ...source, label, parentKeys, key: { type: "instances", instanceKeys } };
  }

  /** Whether there is anything below a node. A level that is too large has nodes. */
  private async hasNodes(node: ProcessedNode): Promise<boolean> {
    // Without filter, limit or instance keys from the request above: the question is about the
    // whole level below the node.
    const request: LevelRequest = { ...asParent(node), isUrgent: false };
    try {
      const sources = await this.readSources(request);
      // The `await` matters: without it a rejection would leave the method without passing through
      // the `catch`.
      return await isAny(
        sources.map(async (source) => {
          // Children are tried one after another up to the first that stays visible. One that is
          // left out doesn't count, nor does a hidden one with nothing below it.
          for (const child of await source) if ((await this.preProcessNode(child, request)).length > 0) return true;
          return false;
        }),
      );
    } catch (error) {
      if (error instanceof RowsLimitExceededError) return true;
      // Fails the level that asked, which then drops out of the cache and can be requested again.
      throw error;
    }
  }

  // From processed nodes to those of the tree

  private async finish(nodes: readonly ProcessedHierarchyNode[]): Promise<readonly HierarchyNode[]> {
    const finished = await mapInSlices(nodes, (node) => this.finishNode(node));
    // Sorted last, because postprocessing may change labels. Groups and single nodes are sorted
    // together.
    return sortInSlices(finished, (a, b) => collator.compare(a.label, b.label));
  }

  private async finishNode(node: ProcessedHierarchyNode): Promise<HierarchyNode> {
    // Groups bring their nodes along, and `children` may be set by the definition or by
    // `preProcessNode`. Others cost a query of low urgency.
    const isKnown = "groupedInstanceKeys" in node || node.children !== undefined;
    const complete = isKnown ? node : { ...node, children: await this.hasNodes(node) };
    return this.toHierarchyNode((await this.props.definition.postProcessNode?.(complete)) ?? complete);
  }

  private toHierarchyNode(node: ProcessedHierarchyNode): HierarchyNode {
    if ("groupedInstanceKeys" in node) return this.handOutGroup(node);
    const { processingParams: _, children = false, ...others } = node;
    return { ...others, children };
  }

  private handOutGroup({ children, ...others }: ProcessedGroupingNode): HierarchyNode {
    const group: HierarchyNode = { ...others, children: children.length > 0 };
    // Has to be the object that is returned, as `getNodes` looks it up by identity. The weak map
    // lets the content go together with the group.
    this.groups.set(group, { nodes: children });
    return group;
  }
}

function toLevelRequest({ parentNode, instanceFilter, hierarchyLevelSizeLimit }: GetHierarchyNodesProps): LevelRequest {
  const options = { instanceFilter, hierarchyLevelSizeLimit, isUrgent: true };
  if (!parentNode) return { ...options, parentNode, parentKeys: [] };
  const parentKeys = [...parentNode.parentKeys, parentNode.key];
  if (!HierarchyNode.isGroupingNode(parentNode)) return { ...options, parentNode, parentKeys };
  // Definitions don't know groups, so they are asked for the level of the nearest ancestor that is
  // none, narrowed to the instances of the group. `parentKeys` still contains the key of the
  // group.
  const { nonGroupingAncestor, groupedInstanceKeys } = parentNode;
  return { ...options, parentNode: nonGroupingAncestor, parentKeys, instanceKeys: groupedInstanceKeys };
}

function asParent(node: ProcessedNode): Pick<LevelRequest, "parentNode" | "parentKeys"> {
  return { parentNode: node, parentKeys: [...node.parentKeys, node.key] };
}

/** Whether any of them is true. The others aren't waited for. */
function isAny(answers: readonly Promise<boolean>[]): Promise<boolean> {
  return new Promise((resolve, reject) => {
    // The first true answer or failure settles the result; whatever comes later has no effect.
    for (const answer of answers) answer.then((isTrue) => isTrue && resolve(true), reject);
    // Reached with false when all answers are in and none was true, also for an empty list.
    Promise.all(answers).then(() => resolve(false), reject);
  });
}
