/*
 * Serves the nodes and instance keys of a tree from a `HierarchyLevels` object, which is replaced
 * as a whole when the model or the filter changes. An abort signal accompanies each set of levels:
 * once it is raised, queued queries fail at their turn and open iterators end quietly. The query
 * scheduler and the value formatter are kept across such changes. Listeners hear of a change after
 * the new levels are in place, so they can ask again at once.
 */
import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { HierarchyDefinition } from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
import { FilteringHierarchyDefinition } from "#features/panels/hierarchy/filtering/FilteringHierarchyDefinition.ts";
import type { GroupingTexts } from "#features/panels/hierarchy/grouping/NodeGroup.ts";
import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type {
  GetHierarchyNodesProps,
  HierarchyChangedEventArgs,
  HierarchyFilter,
  HierarchyProvider,
} from "#features/panels/hierarchy/HierarchyProvider.ts";
import { HierarchyLoggerCategory } from "#features/panels/hierarchy/reading/hierarchyLoggerCategories.ts";
import type { VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
import type { ValueFormatter } from "#features/presentation/access/ConcatenatedValue.ts";
import { createDefaultValueFormatter } from "#features/presentation/access/createDefaultValueFormatter.ts";
import { HierarchyLevels } from "./HierarchyLevels.ts";
import { QueryScheduler } from "./QueryScheduler.ts";

/** The backend runs four queries at once: one stays free for everybody else. */
export const DEFAULT_QUERY_CONCURRENCY = 3;
/** How many queries are kept with their nodes. A level and its variation count as two. */
export const DEFAULT_QUERY_CACHE_SIZE = 100;

export interface VarnixHierarchyProviderProps {
  readonly varnixAccess: VarnixAccess;
  readonly hierarchyDefinition: HierarchyDefinition;
  /** Writes the values in labels. */
  readonly formatter?: ValueFormatter;
  /**
   * Texts that are missing here fall back to English ones.
   */
  readonly localizedStrings?: Partial<GroupingTexts>;
  readonly queryConcurrency?: number;
  /** 0 keeps nothing. */
  readonly queryCacheSize?: number;
  /**
   * The filter to start with; `setHierarchyFilter` replaces it.
   */
  readonly filtering?: HierarchyFilter;
  /** Raised when the model has changed. */
  readonly varnixChanged?: Pick<QoEvent, "addListener">;
}

/** Reads the trees of a model as a definition describes them. */
export function createVarnixHierarchyProvider(props: VarnixHierarchyProviderProps): HierarchyProvider {
  return new VarnixHierarchyProviderImpl(props);
}

class VarnixHierarchyProviderImpl implements HierarchyProvider {
  readonly hierarchyChanged = new QoEvent<(args?: HierarchyChangedEventArgs) => void>();
  private readonly props: VarnixHierarchyProviderProps;
  private readonly queries: QueryScheduler;
  private readonly valueFormatter: ValueFormatter;
  private readonly stopListening: (() => void) | undefined;
  /** Ends what is being read when it is out of date. */
  private lifetime = new AbortController();
  private filter: HierarchyFilter | undefined;
  private levels: HierarchyLevels;

  constructor(props: VarnixHierarchyProviderProps) {
    this.props = props;
    this.queries = new QueryScheduler(props.queryConcurrency ?? DEFAULT_QUERY_CONCURRENCY);
    this.valueFormatter = props.formatter ?? createDefaultValueFormatter();
    this.filter = props.filtering;
    // Comes after the scheduler, formatter and filter are set, since `createLevels` reads all
    // three.
    this.levels = this.createLevels();
    this.stopListening = props.varnixChanged?.addListener(() => {
      // Must come before `startAnew`: the new levels take the current signal, and with an aborted
      // one their queries would all be refused.
      this.endReading();
      this.startAnew("Data source changed");
      this.hierarchyChanged.raiseEvent();
    });
  }

  [Symbol.dispose](): void {
    this.stopListening?.();
    // The controller isn't renewed here, so a `getNodes` call right after this ends without items.
    this.lifetime.abort();
  }

  setHierarchyFilter(filter?: HierarchyFilter): void {
    // Without a filter before and after, the levels and their cache stay as they are; the event is
    // raised all the same.
    if (filter || this.filter) {
      this.filter = filter;
      if (filter) this.endReading();
      this.startAnew(filter ? "Hierarchy filter set" : "Hierarchy filter reset");
    }
    this.hierarchyChanged.raiseEvent({ filterChange: { newFilter: filter } });
  }

  getNodes(props: GetHierarchyNodesProps): AsyncIterableIterator<HierarchyNode> {
    // Reading starts with this call, not with the first step of the iterator. The signal is the
    // one of this moment, so a later change ends this iterator and not those created afterwards.
    return iterate(this.levels.getNodes(props), this.lifetime.signal);
  }

  getNodeInstanceKeys(props: Omit<GetHierarchyNodesProps, "ignoreCache">): AsyncIterableIterator<VarnixInstanceKey> {
    return iterate(this.levels.getInstanceKeys(props), this.lifetime.signal);
  }

  private endReading(): void {
    // Aborted before it is replaced, because those who read hold the old signal.
    this.lifetime.abort();
    this.lifetime = new AbortController();
  }

  private startAnew(reason: string): void {
    Logger.logTrace(HierarchyLoggerCategory.Provider, reason);
    this.levels = this.createLevels();
  }

  private createLevels(): HierarchyLevels {
    const {
      varnixAccess,
      hierarchyDefinition,
      localizedStrings,
      queryCacheSize = DEFAULT_QUERY_CACHE_SIZE,
    } = this.props;
    // The filter wraps the definition from the props, not an earlier wrapper, so filters don't
    // pile up.
    const definition = this.filter
      ? new FilteringHierarchyDefinition({
          varnixAccess,
          source: hierarchyDefinition,
          nodeIdentifierPaths: this.filter.paths,
        })
      : hierarchyDefinition;
    // The cache counts nodes, each with a main level and one variation, hence half the number of
    // queries: 100 gives 50, and 5 is rounded up to 3.
    return new HierarchyLevels({
      varnixAccess,
      definition,
      queries: this.queries,
      valueFormatter: this.valueFormatter,
      localizedStrings: { other: "Other", unspecified: "Not specified", ...localizedStrings },
      cacheSize: Math.ceil(queryCacheSize / 2),
      signal: this.lifetime.signal,
    });
  }
}

/** Hands out the items once they are there. It ends without any when nobody wants them any more. */
async function* iterate<T>(items: Promise<readonly T[]>, signal: AbortSignal): AsyncGenerator<T, void, undefined> {
  // A failure after the abort is swallowed, since the abort itself makes queued queries throw.
  // Other failures reach whoever iterates.
  const found = await items.catch((error: unknown) => {
    if (signal.aborted) return [];
    throw error;
  });
  // Asked again because the abort may have come while the items were awaited. Once handing out has
  // begun, it goes on to the end.
  if (!signal.aborted) yield* found;
}
