import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64Arg } from "#core/ids/Id64.ts";
import { collect } from "#features/presentation/access/collect.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { createCachingEntoClassHierarchyInspector } from "#features/presentation/access/EntoClassHierarchyInspector.ts";
import { createEntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import {
  createEntoSqlQueryExecutor,
  type EntoSqlBinding,
  type EntoSqlQueryExecutor,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { formIdBindings } from "#features/presentation/access/formIdBindings.ts";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import type { SelectableIds, SelectionSet, SelectionSetEvent } from "#frontend/connection/SelectionSet.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { computeSelectedClasses } from "./computeSelection.ts";
import { HiliteSetProviderImpl } from "./HiliteSetProvider.ts";
import { Selectable, Selectables } from "./Selectables.ts";
import type { SelectionScopeProps } from "./SelectionScope.ts";
import type { SelectionStorage, StorageSelectionChangeEventArgs } from "./SelectionStorage.ts";
import { getSelectionSetChangeIds, getUnifiedSelectionChangeType } from "./selectionSetEvents.ts";
import { WorkQueue } from "./WorkQueue.ts";

export interface VarnixSelectionHandlerProps {
  readonly varnix: VarnixConnection;
  readonly selectionStorage: SelectionStorage;
  /** Says what a pick in a view selects; the element itself unless this says otherwise. */
  readonly getActiveScope?: () => SelectionScopeProps;
  /** Called when the views show what is selected now. */
  readonly onShown?: (selected: Selectables) => void;
}

/**
 * Keeps what is selected in the views of a model and what is selected in all else the same. The storage holds what people
 * have selected; the selection set of the model holds what stands out for it.
 *
 * Both ways take a moment, and more may change meanwhile. So changes are worked out one after the other, and one that
 * replaces the selection ends the work on those before it.
 */
export class VarnixSelectionHandler implements Disposable {
  /** Names the changes that come from views. */
  static readonly source = "Tool";

  private readonly varnixKey: string;
  private readonly selectionSet: SelectionSet;
  private readonly storage: SelectionStorage;
  private readonly queryExecutor: EntoSqlQueryExecutor;
  private readonly hiliteSets: HiliteSetProviderImpl;
  private readonly getActiveScope: () => SelectionScopeProps;
  private readonly onShown: VarnixSelectionHandlerProps["onShown"];
  private readonly hiliting = new WorkQueue();
  private readonly picking = new WorkQueue();
  private readonly removers: readonly (() => void)[];
  /** Changes of the storage that this handler has seen. */
  private changeCount = 0;
  private suspensionCount = 0;

  constructor({ varnix, selectionStorage, getActiveScope = () => "element", onShown }: VarnixSelectionHandlerProps) {
    this.varnixKey = createVarnixKey(varnix);
    this.selectionSet = varnix.selectionSet;
    this.storage = selectionStorage;
    this.getActiveScope = getActiveScope;
    this.onShown = onShown;
    this.queryExecutor = createEntoSqlQueryExecutor(varnix);
    const schemaProvider = createEntoSchemaProvider(() => varnix.schemaContext);
    this.hiliteSets = new HiliteSetProviderImpl({
      varnixAccess: {
        ...this.queryExecutor,
        ...createCachingEntoClassHierarchyInspector({ schemaProvider, cacheSize: 100 }),
      },
    });
    this.removers = [
      selectionStorage.selectionChangeEvent.addListener((args) => this.onUnifiedSelectionChanged(args)),
      varnix.selectionSet.onChanged.addListener((event) => this.onSelectionSetChanged(event)),
    ];
  }

  [Symbol.dispose](): void {
    for (const remove of this.removers) remove();
    this.hiliting.cancel();
    this.picking.cancel();
  }

  /** Keeps changes in views from reaching the selection until the result is disposed of. */
  suspendVarnixToolSelectionSync(): Disposable {
    this.suspensionCount++;
    let isOver = false;
    return {
      [Symbol.dispose]: () => {
        if (!isOver) this.suspensionCount--;
        isOver = true;
      },
    };
  }

  /** Brings the selection to the views: in addition to what stands out there, or in its place. */
  async applyCurrentHiliteSet({
    activeSelectionAction = "clearAll",
  }: {
    readonly activeSelectionAction?: "keep" | "clearAll";
  } = {}): Promise<void> {
    await this.hiliting.add((signal) => this.hiliteCurrent(activeSelectionAction === "keep", signal));
  }

  /** Waits until all changes so far have reached the other side. */
  async settle(): Promise<void> {
    await this.picking.settled;
    await this.hiliting.settled;
  }

  // From the storage to the views

  private onUnifiedSelectionChanged(args: StorageSelectionChangeEventArgs): void {
    if (args.varnixKey !== this.varnixKey || args.level !== 0) return;
    this.changeCount++;
    const isReplaced = args.changeType === "replace" || args.changeType === "clear";
    // Picks before this change count no more, unless it is one of them.
    if (isReplaced && args.source !== VarnixSelectionHandler.source) this.picking.cancel();
    this.syncHiliteSet(args);
  }

  private syncHiliteSet({ changeType, selectables }: StorageSelectionChangeEventArgs): void {
    if (changeType === "add") {
      void this.hiliting.add((signal) => this.hilite(selectables, true, signal));
      return;
    }
    // What was removed may still stand out for something else, so everything is worked out again.
    this.hiliting.cancel();
    if (Selectables.isEmpty(this.current)) this.changeSelectionSet((set) => set.emptyAll());
    else void this.applyCurrentHiliteSet();
  }

  private get current(): Selectables {
    return this.storage.getSelection({ varnixKey: this.varnixKey });
  }

  private hiliteCurrent(isKept: boolean, signal: AbortSignal): Promise<void> {
    return this.hilite(this.current, isKept, signal);
  }

  private async hilite(selectables: Selectables, isKept: boolean, signal: AbortSignal): Promise<void> {
    const parts = [];
    for await (const part of this.hiliteSets.findHiliteSets({ selectables })) {
      if (signal.aborted) return;
      parts.push(part);
    }
    // All at once: views are drawn again after each change.
    const ids: SelectableIds = {
      models: CompactIdSet.join(parts.map(({ models }) => models)),
      subcategories: CompactIdSet.join(parts.map(({ subCategories }) => subCategories)),
      elements: CompactIdSet.join(parts.map(({ elements }) => elements)),
    };
    if (!signal.aborted) this.changeSelectionSet((set) => (isKept ? set.add(ids) : set.replace(ids)));
  }

  private changeSelectionSet(change: (set: SelectionSet) => void): void {
    using _suspension = this.suspendVarnixToolSelectionSync();
    change(this.selectionSet);
    this.onShown?.(this.current);
  }

  // From the views to the storage

  private onSelectionSetChanged(event: SelectionSetEvent): void {
    if (this.suspensionCount > 0) return;
    const changeType = getUnifiedSelectionChangeType(event.type);
    if (changeType === "replace" || changeType === "clear") {
      this.picking.cancel();
      // What was selected elsewhere a moment ago must not come back into the views.
      this.hiliting.cancel();
    }
    if (changeType === "clear") {
      this.storage.clearSelection({ varnixKey: this.varnixKey, source: VarnixSelectionHandler.source });
      return;
    }
    const ids = getSelectionSetChangeIds(event);
    const scope = this.getActiveScope();
    void this.picking.add((signal) => this.pick(changeType, ids, scope, signal));
  }

  private async pick(
    changeType: "add" | "remove" | "replace",
    ids: SelectableIds,
    scope: SelectionScopeProps,
    signal: AbortSignal,
  ): Promise<void> {
    let isTaken = false;
    try {
      const selectables = await this.findSelectables(ids, scope);
      if (signal.aborted) return;
      const { changeCount } = this;
      const change = { varnixKey: this.varnixKey, source: VarnixSelectionHandler.source, selectables };
      if (changeType === "add") this.storage.addToSelection(change);
      else if (changeType === "replace") this.storage.replaceSelection(change);
      else if (!Selectables.isEmpty(selectables)) this.storage.removeFromSelection(change);
      // Elements that are gone from the model have only their ids.
      else this.storage.removeFromSelection({ ...change, selectables: this.findSelected(ids.elements ?? []) });
      isTaken = changeCount !== this.changeCount;
    } finally {
      // The views have changed, but the selection hasn't: they show it again.
      if (!isTaken && !signal.aborted) void this.applyCurrentHiliteSet();
    }
  }

  private async findSelectables(ids: SelectableIds, scope: SelectionScopeProps): Promise<Selectables> {
    const { elements = [], models = [], subcategories = [] } = ids;
    const { queryExecutor } = this;
    const [classes, ...keys] = await Promise.all([
      collect(computeSelectedClasses({ queryExecutor, elementIds: elements, scope })),
      this.findKeys("FundoCore.Model", models),
      this.findKeys("FundoCore.SubCategory", subcategories),
    ]);
    const found = Selectables.create(keys.flat());
    for (const { className, ids } of classes)
      Selectables.addAll(found, { instanceKeys: new Map([[className, ids]]), custom: new Map() });
    return found;
  }

  /** The keys of instances with the names of their own classes, as trees have them. */
  private async findKeys(baseClass: string, ids: Id64Arg): Promise<InstanceKey[]> {
    if (Id64.sizeOf(ids) === 0) return [];
    const bindings: EntoSqlBinding[] = [];
    const entosql = `
      SELECT EntoInstanceId, ento_classname(EntoClassId, 's.c') FROM ${baseClass}
      WHERE ${formIdBindings("EntoInstanceId", ids, bindings)}`;
    const rows = await collect(this.queryExecutor.createQueryReader({ entosql, bindings }, { rowFormat: "Indexes" }));
    return rows.map((row) => ({ id: String(row[0]), className: String(row[1]) }));
  }

  private findSelected(ids: Id64Arg): Selectable[] {
    const wanted = Id64.toIdSet(ids);
    return [
      ...Selectables.iterate(this.current).filter(
        (selectable) => Selectable.isInstanceKey(selectable) && wanted.has(selectable.id),
      ),
    ];
  }
}
