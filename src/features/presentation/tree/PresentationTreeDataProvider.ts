/*
 * Answers a tree's questions for nodes and counts with requests to the rules engine, and turns the
 * results into tree items. Nodes and counts take the same path: getPage works out the filters that
 * hold below the parent, then asks the memoized requests, so a count and a first page can share
 * one answer. A level that is too large, or that a filter leaves empty, becomes a single message
 * node. The first page request also starts a listener that clears the memoized answers when a
 * ruleset variable changes; disposing the provider ends it.
 */
import type { InstanceFilterDefinition } from "#common/presentation/InstanceFilterDefinition.ts";
import type { NodePathElementProps, NodeProps } from "#common/presentation/NodeProps.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import type { PageOptions } from "#common/presentation/PresentationRequests.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { NodeKey } from "#features/presentation/keys/Key.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import {
  createDiagnosticsOptions,
  type DiagnosticsProps,
} from "#features/presentation/properties/createDiagnosticsOptions.ts";
import { MemoizedRequests } from "#features/presentation/properties/MemoizedRequests.ts";
import { getRulesetId } from "#features/presentation/requests/getRulesetId.ts";
import type {
  HierarchyRequestOptions,
  PagedOptions,
  RulesetRequestOptions,
} from "#features/presentation/requests/PresentationManager.ts";
import type { AsyncIteratorResponse } from "#features/presentation/requests/StreamedResponseGenerator.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TreePagedDataProvider } from "#ui/tree/load/TreeDataProvider.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import { createTreeItems, getFilterDefinition } from "./createTreeItems.ts";
import { type CreateTreeNodeItemProps, createTreeNodeItem } from "./createTreeNodeItem.ts";
import { createInfoNode, InfoTreeNodeItemType, isPresentationTreeNodeItem } from "./PresentationTreeNodeItem.ts";

type NodesRequest = HierarchyRequestOptions & PagedOptions;

/** What a provider asks for nodes. */
export interface PresentationTreeDataSource {
  readonly getNodesIterator: (options: NodesRequest) => Promise<AsyncIteratorResponse<NodeProps>>;
  readonly getFilteredNodePaths: (
    options: RulesetRequestOptions & { readonly filterText: string },
  ) => Promise<readonly NodePathElementProps[]>;
}

export interface PresentationTreeDataProviderProps extends CreateTreeNodeItemProps, DiagnosticsProps {
  readonly varnix: VarnixConnection;
  /** A ruleset, or the id of one. */
  readonly ruleset: Ruleset | string;
  /** How many nodes the level below a node may have. */
  readonly hierarchyLevelSizeLimit?: number;
  /**
   * Runs when a request fails because the level is too large, just before a message node takes the
   * place of the nodes.
   */
  readonly onHierarchyLimitExceeded?: () => void;
  /** Takes the place of the rules engine. */
  readonly dataSourceOverrides?: Partial<PresentationTreeDataSource> & {
    /** An older form of `getNodesIterator`. */
    readonly getNodesAndCount?: (
      options: NodesRequest,
    ) => Promise<{ readonly nodes: readonly NodeProps[]; readonly count: number }>;
  };
}

interface LoadedNodes {
  readonly nodes: readonly TreeNodeItem[];
  /**
   * Taken from the total of the response and not from the length of the nodes, which may be just
   * one page of the level.
   */
  readonly count: number;
}

/** Gives a tree the nodes that a ruleset describes, level by level and page by page. */
export class PresentationTreeDataProvider implements TreePagedDataProvider, Disposable {
  readonly props: PresentationTreeDataProviderProps;
  /** The size of the pages that the owner asks for. */
  pagingSize: number | undefined;
  private readonly dataSource: PresentationTreeDataSource;
  private readonly diagnostics: ReturnType<typeof createDiagnosticsOptions>;
  /**
   * Set while the provider listens for changed variables. When it is undefined, the next page
   * request starts listening.
   */
  private stopListening: (() => void) | undefined;
  /**
   * Answers are told apart by the parent's id, the start, the size and the filter. A missing start
   * or size counts as 0 here, so a call without page options and a count without a pagingSize both
   * give the parent's id, 0, 0 and the filter, and share an answer.
   */
  private readonly requests = new MemoizedRequests(
    (parent: TreeNodeItem | undefined, page: PageOptions, filter: InstanceFilterDefinition | undefined) =>
      this.requestNodes(parent, page, filter),
    50,
    (parent, { start = 0, size = 0 }, filter) => [parent?.id, start, size, filter],
  );

  constructor(props: PresentationTreeDataProviderProps) {
    // A shallow copy: fields that the caller later sets on its own object don't reach the
    // provider, but nested objects such as the ruleset are still shared.
    this.props = { ...props };
    this.dataSource = createDataSource(props.dataSourceOverrides);
    this.diagnostics = createDiagnosticsOptions(props);
  }

  [Symbol.dispose](): void {
    // Emptying the field makes a second call harmless, as there is nothing left to stop.
    this.stopListening?.();
    this.stopListening = undefined;
  }

  /** As apps know it. */
  dispose(): void {
    this[Symbol.dispose]();
  }

  get varnix(): VarnixConnection {
    return this.props.varnix;
  }

  get hierarchyLevelSizeLimit(): number | undefined {
    return this.props.hierarchyLevelSizeLimit;
  }

  /** What a request for a level has. */
  createRequestOptions(parentKey?: NodeKey, instanceFilter?: InstanceFilterDefinition): HierarchyRequestOptions {
    const { hierarchyLevelSizeLimit: sizeLimit } = this;
    // Absent parts are left out entirely instead of being sent as undefined. The size limit goes
    // along only with a parent key, so the root level is requested without one.
    return {
      ...this.baseOptions,
      ...(parentKey && { parentKey }),
      ...(parentKey && sizeLimit && { sizeLimit }),
      ...(instanceFilter && { instanceFilter }),
    };
  }

  createPagedRequestOptions(
    parentKey?: NodeKey,
    pageOptions?: PageOptions,
    instanceFilter?: InstanceFilterDefinition,
  ): NodesRequest {
    // A start of 0 alone is no page: { start: 0 } asks for the whole level, { size: 20 } becomes {
    // start: 0, size: 20 }, and { start: 40 } is sent with an undefined size.
    const isPage = pageOptions && (pageOptions.start || pageOptions.size !== undefined);
    return {
      ...this.createRequestOptions(parentKey, instanceFilter),
      ...(isPage && { paging: { start: pageOptions.start ?? 0, size: pageOptions.size } }),
    };
  }

  async getNodes(parent?: TreeNodeItem, pageOptions?: PageOptions): Promise<readonly TreeNodeItem[]> {
    // This only warns, and the page is still loaded as asked. The size is part of what tells
    // answers apart, so a page of another size can't share its answer with getNodesCount, and the
    // backend is asked twice.
    if (pageOptions && pageOptions.size !== this.pagingSize)
      Logger.logWarning(
        "Presentation.Components.Hierarchy",
        `PresentationTreeDataProvider.pagingSize doesn't match pageOptions in PresentationTreeDataProvider.getNodes call.
        Make sure you set PresentationTreeDataProvider.pagingSize to avoid excessive backend requests.`,
      );
    return (await this.getPage(parent, pageOptions)).nodes;
  }

  /**
   * Loads a page to learn the count. With a pagingSize of 20 it asks for start 0 and size 20,
   * exactly what getNodes asks for with that first page, so either call can use the answer of the
   * other.
   */
  async getNodesCount(parent?: TreeNodeItem): Promise<number> {
    // Mostly the first page is asked for, too.
    return (await this.getPage(parent, { start: 0, size: this.pagingSize })).count;
  }

  /** The ways from the root to the nodes whose labels contain a text. */
  getFilteredNodePaths(filterText: string): Promise<readonly NodePathElementProps[]> {
    return this.dataSource.getFilteredNodePaths({ ...this.baseOptions, filterText });
  }

  private get baseOptions(): RulesetRequestOptions {
    // The part that requests for nodes, filtered paths and level descriptors have in common.
    const { varnix, ruleset } = this.props;
    return { varnix, rulesetOrId: ruleset, ...(this.diagnostics && { diagnostics: this.diagnostics }) };
  }

  private async getPage(parent: TreeNodeItem | undefined, page: PageOptions = {}): Promise<LoadedNodes> {
    // Has to come before the request: a variable that changes while nodes are still loading then
    // clears the memoized answers too.
    this.setupRulesetVariablesListener();
    // The filter is worked out from the parent on each call, because the parent's id stays the
    // same when people choose another filter for its level.
    return this.requests.get(parent, page, await getFilterDefinition(this.varnix, parent));
  }

  private async requestNodes(
    parent: TreeNodeItem | undefined,
    page: PageOptions,
    filter: InstanceFilterDefinition | undefined,
  ): Promise<LoadedNodes> {
    const parentKey = parent && isPresentationTreeNodeItem(parent) ? parent.key : undefined;
    try {
      const { items, total } = await this.dataSource.getNodesIterator(
        this.createPagedRequestOptions(parentKey, page, filter),
      );
      // Without a filter an empty level is simply no nodes and a count of 0. With one, a message
      // tells people why nothing is there.
      if (total === 0 && filter)
        return createMessage(parent, presentationTexts.translate("tree.no-matches"), InfoTreeNodeItemType.NoChildren);
      const createItem = (node: NodeProps, parentId?: string) => createTreeNodeItem(node, parentId, this.props);
      // The items are read to their end inside the try block, so an error thrown halfway through
      // the iteration is handled below like one from the request itself.
      return { nodes: await createTreeItems(items, this.baseOptions, createItem, parent), count: total };
    } catch (error) {
      // Only a level that is too large becomes a message. Other errors go on to the caller.
      if (!isTooLarge(error)) throw error;
      this.props.onHierarchyLimitExceeded?.();
      const text = presentationTexts.translate("tree.too-many-children", { limit: this.hierarchyLevelSizeLimit });
      return createMessage(parent, text, InfoTreeNodeItemType.ResultSetTooLarge);
    }
  }

  /** What rules give may depend on variables. */
  private setupRulesetVariablesListener(): void {
    // The assignment happens once, so later pages add no further listeners. All answers are
    // dropped at a change, since the event isn't examined for which levels it touches.
    this.stopListening ??= Presentation.presentation
      .vars(getRulesetId(this.props.ruleset))
      .onVariableChanged.addListener(() => this.requests.clear());
  }
}

/** Whether a level has more nodes than the request allows. */
export function isTooLarge(error: unknown): boolean {
  return error instanceof PresentationError && error.errorNumber === PresentationStatus.ResultSetTooLarge;
}

function createMessage(parent: TreeNodeItem | undefined, message: string, type: InfoTreeNodeItemType): LoadedNodes {
  // The count has to agree with the single node, even where the level itself has none or too many.
  return { nodes: [createInfoNode(parent, message, type)], count: 1 };
}

/**
 * Overrides are spread last and win over the rules engine. The older getNodesAndCount is taken out
 * first and wrapped as an iterator; if getNodesIterator is given as well, that one wins.
 */
function createDataSource({
  getNodesAndCount,
  ...overrides
}: NonNullable<PresentationTreeDataProviderProps["dataSourceOverrides"]> = {}): PresentationTreeDataSource {
  const { presentation } = Presentation;
  return {
    // The arrow functions call the methods on the presentation object, which bare references to
    // them would lose.
    getFilteredNodePaths: (options) => presentation.getFilteredNodePaths(options),
    getNodesIterator: getNodesAndCount
      ? async (options) => {
          const { nodes, count } = await getNodesAndCount(options);
          return { total: count, items: iterate(nodes) };
        }
      : (options) => presentation.getNodesIterator(options),
    ...overrides,
  };
}

/**
 * Gives a complete array the async form that the readers of streamed nodes expect.
 */
async function* iterate<T>(items: readonly T[]): AsyncIterableIterator<T> {
  yield* items;
}
