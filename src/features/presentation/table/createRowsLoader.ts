/*
 * Loads the rows of a table page by page. Calls to `loadPage` and `reload` become actions in a
 * subject, and the observable turns each into one or more requests whose pages it emits as they
 * arrive. Requests run side by side, so a later page can come before an earlier one; `offset`
 * tells where it belongs. `loadRowKeys` stands apart from this and fetches the keys of the rows
 * without the rows themselves.
 */
import { defer, EMPTY, from, mergeMap, type Observable, Subject } from "rxjs";
import { DefaultContentDisplayTypes, type DescriptorOverrides } from "#common/presentation/DescriptorProps.ts";
import type { PageOptions } from "#common/presentation/PresentationRequests.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { Content } from "#features/presentation/content/Content.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createRows, type TableRowDefinition } from "./RowsBuilder.ts";

/** How people have arranged a table. */
export type TableOptions = Pick<DescriptorOverrides, "sorting" | "fieldsFilterExpression">;

export interface RowsSource {
  readonly varnix: VarnixConnection;
  readonly ruleset: Ruleset | string;
  readonly keys: KeySet;
  readonly options: TableOptions;
}

export interface RowsPage {
  readonly rowDefinitions: readonly TableRowDefinition[];
  /** How many rows there are on all pages. */
  readonly total: number;
  /**
   * The index of the page's first row among all rows.
   */
  readonly offset: number;
}

export interface RowsLoader {
  /** The pages in the order in which they are there. */
  readonly observable: Observable<RowsPage>;
  /**
   * Takes the index of a row, not the number of a page: with a page size of 50, the third page
   * starts at 100.
   */
  readonly loadPage: (pageStart: number) => void;
  /** Loads as many rows again. */
  readonly reload: (loadedRowsCount: number) => void;
}

export interface RowsLoaderProps extends RowsSource {
  readonly pageSize: number;
  /**
   * Called right before a page is requested, but not for a reload, nor when there are no keys.
   */
  readonly onPageLoadStart: () => void;
}

type LoaderAction =
  | { readonly type: "load-page"; readonly pageStart: number }
  | { readonly type: "reload"; readonly loadedRowsCount: number };

export function createRowsLoader({ pageSize, onPageLoadStart, ...source }: RowsLoaderProps): RowsLoader {
  // A subject keeps nothing for later, so an action sent before anyone subscribes to `observable`
  // is lost.
  const actions = new Subject<LoaderAction>();
  return {
    observable: actions.pipe(
      mergeMap((action) => {
        // Without keys no request is made and no page is emitted, not even an empty one. Whoever
        // listens has to handle that case without waiting for a page.
        if (source.keys.isEmpty) return EMPTY;
        if (action.type === "reload") return createReloadObs(source, action.loadedRowsCount);
        onPageLoadStart();
        return loadRows(source, { start: action.pageStart, size: pageSize });
      }),
    ),
    loadPage: (pageStart) => actions.next({ type: "load-page", pageStart }),
    reload: (loadedRowsCount) => actions.next({ type: "reload", loadedRowsCount }),
  };
}

/** As many as an answer of the backend has. */
export const ROWS_RELOAD_PAGE_SIZE = 1000;

/** Loads the first rows again, as pages that are asked for side by side. */
export function createReloadObs(source: RowsSource, loadedRowsCount: number): Observable<RowsPage> {
  const starts: number[] = [];
  // With 2500 loaded rows the starts are 0, 1000 and 2000, and the sizes 1000, 1000 and 500. With
  // none, there is no start and the observable completes without a page.
  for (let start = 0; start < loadedRowsCount; start += ROWS_RELOAD_PAGE_SIZE) starts.push(start);
  return from(starts).pipe(
    mergeMap((start) =>
      defer(() => loadRows(source, { start, size: Math.min(loadedRowsCount - start, ROWS_RELOAD_PAGE_SIZE) })),
    ),
  );
}

export async function loadRows({ varnix, ruleset, keys, options }: RowsSource, paging: PageOptions): Promise<RowsPage> {
  const response = await Presentation.presentation.getContentIterator({
    varnix,
    rulesetOrId: ruleset,
    // Its owner may change the set meanwhile.
    keys: new KeySet(keys),
    descriptor: { displayType: DefaultContentDisplayTypes.Grid, ...options },
    paging,
  });
  // Without an answer the page is empty and its offset is 0, whatever start was asked for.
  if (!response) return { rowDefinitions: [], total: 0, offset: 0 };
  const { descriptor, total } = response;
  // All items are collected first, because the rows are built in one synchronous pass over the
  // whole content.
  const rowDefinitions = createRows(new Content(descriptor, await collect(response.items)), varnix);
  return { rowDefinitions, total, offset: paging.start ?? 0 };
}

/** Returns the keys of all rows, also of those that aren't loaded. */
export async function loadRowKeys({ varnix, ruleset, keys, options }: RowsSource): Promise<readonly InstanceKey[]> {
  // The filter is passed on, so rows that it hides have no keys here. The sorting isn't, so don't
  // rely on the keys being in the order of the rows.
  const { fieldsFilterExpression } = options;
  const source = { varnix, rulesetOrId: ruleset, keys: new KeySet(keys), fieldsFilterExpression };
  const { items } = await Presentation.presentation.getContentInstanceKeys(source);
  return collect(items());
}
