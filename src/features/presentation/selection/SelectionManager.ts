/*
 * Translates between callers, who use keys and connections, and a storage that holds selectables
 * under a string for each model. A change goes through `handleEvent` into the storage, whose event
 * comes back through a queue to `tell`; that loads the instances behind the selectables and only
 * then raises `selectionChange`. The selection can therefore be read before listeners hear of it.
 * Changes that others make in the same storage take the same way back. The known connections link
 * both directions, since the storage's events carry only the string.
 */
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import type { InstanceKey, NodeKey } from "#features/presentation/keys/Key.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { PresentationManager } from "#features/presentation/requests/PresentationManager.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { keysToSelectable } from "./nodeSelectables.ts";
import { SelectableKeys } from "./SelectableKeys.ts";
import { SelectionScopesManager } from "./SelectionScopesManager.ts";
import { createStorage, type SelectionStorage, type StorageSelectionChangeEventArgs } from "./SelectionStorage.ts";
import { type HeldSelectionHandler, holdSelectionHandler } from "./unifiedSelection.ts";
import { WorkQueue } from "./WorkQueue.ts";

export const SelectionChangeType = { Add: 0, Remove: 1, Replace: 2, Clear: 3 } as const;
export type SelectionChangeType = (typeof SelectionChangeType)[keyof typeof SelectionChangeType];

/**
 * The storage names its changes by words, while listeners get numbers; `tell` translates with
 * this.
 */
const changeTypes = {
  add: SelectionChangeType.Add,
  remove: SelectionChangeType.Remove,
  replace: SelectionChangeType.Replace,
  clear: SelectionChangeType.Clear,
} as const;

export interface SelectionChange {
  readonly varnix: VarnixConnection;
  readonly changeType: SelectionChangeType;
  /** Who makes the change. */
  readonly source: string;
  readonly level: number;
  readonly keys: Iterable<InstanceKey | NodeKey>;
}

export interface SelectionChangeEventArgs extends SelectionChange {
  readonly keys: KeySet;
  readonly timestamp: Date;
}

export type SelectionChangeEvent = QoEvent<(args: SelectionChangeEventArgs, manager: SelectionManager) => void>;

export interface SelectionManagerProps {
  readonly presentation: Pick<PresentationManager, "getContentInstanceKeys">;
  /** The storage that the whole page shares. Without it the manager has one of its own. */
  readonly selectionStorage?: SelectionStorage;
  /**
   * Has to give the same string for a connection each time: selections are stored under it, and
   * `tell` finds the connection again by comparing it.
   */
  readonly varnixKeyFactory?: (varnix: VarnixConnection) => string;
  readonly scopes?: SelectionScopesManager;
}

/** The selection of the page, for those who think in keys and models. */
export class SelectionManager implements Disposable {
  /** Raised after each change, in their order, when all keys are known. */
  readonly selectionChange: SelectionChangeEvent = new QoEvent();
  readonly selectionStorage: SelectionStorage;
  /** What a pick of elements selects. */
  readonly scopes: SelectionScopesManager;
  private readonly presentation: SelectionManagerProps["presentation"];
  private readonly getKey: (varnix: VarnixConnection) => string;
  /**
   * Shared by `tell`, which loads instances, and `getSelection`, which reads what has been loaded
   * so far.
   */
  private readonly keys = new SelectableKeys();
  private readonly events = new WorkQueue();
  /**
   * Filled when a connection opens and when a change is made here, emptied on closing. A change
   * whose string fits none of these isn't told.
   */
  private readonly connections = new Set<VarnixConnection>();
  /** One for each who wants the selection and the views of a model to be the same. */
  private readonly syncs = new Map<VarnixConnection, HeldSelectionHandler[]>();
  private readonly removers: readonly (() => void)[];

  constructor({
    presentation,
    selectionStorage,
    varnixKeyFactory = createVarnixKey,
    scopes = new SelectionScopesManager(),
  }: SelectionManagerProps) {
    this.presentation = presentation;
    this.scopes = scopes;
    this.selectionStorage = selectionStorage ?? createStorage();
    this.getKey = varnixKeyFactory;
    // A storage that was passed in may serve others too, so closing a connection clears it only if
    // it was created here.
    const isOwner = selectionStorage === undefined;
    // The listener for opened connections matters for models that are changed only through the
    // storage, since those never pass `handleEvent`.
    this.removers = [
      this.selectionStorage.selectionChangeEvent.addListener((args) => void this.events.add(() => this.tell(args))),
      VarnixConnection.onOpen.addListener((varnix) => void this.connections.add(varnix)),
      VarnixConnection.onClose.addListener((varnix) => this.onClose(varnix, isOwner)),
    ];
  }

  /**
   * Listening ends first, so that nothing the held handlers change while they are disposed of is
   * queued again.
   */
  [Symbol.dispose](): void {
    for (const remove of this.removers) remove();
    this.events.cancel();
    for (const held of [...this.syncs.values()].flat()) held[Symbol.dispose]();
    this.syncs.clear();
  }

  /**
   * Answers at once. A custom selectable that is no node key adds nothing until its instances have
   * been loaded, so the result can be incomplete right after a change; within `selectionChange`
   * they have been waited for.
   */
  getSelection(varnix: VarnixConnection, level = 0): KeySet {
    return this.keys.toKeySet(this.selectionStorage.getSelection({ varnixKey: this.getKey(varnix), level }));
  }

  /** The levels at which something is selected, in ascending order. */
  getSelectionLevels(varnix: VarnixConnection): number[] {
    return this.selectionStorage.getSelectionLevels({ varnixKey: this.getKey(varnix) });
  }

  addToSelection(source: string, varnix: VarnixConnection, keys: SelectionChange["keys"], level = 0): void {
    this.handleEvent({ varnix, source, keys, level, changeType: SelectionChangeType.Add });
  }

  removeFromSelection(source: string, varnix: VarnixConnection, keys: SelectionChange["keys"], level = 0): void {
    this.handleEvent({ varnix, source, keys, level, changeType: SelectionChangeType.Remove });
  }

  replaceSelection(source: string, varnix: VarnixConnection, keys: SelectionChange["keys"], level = 0): void {
    this.handleEvent({ varnix, source, keys, level, changeType: SelectionChangeType.Replace });
  }

  clearSelection(source: string, varnix: VarnixConnection, level = 0): void {
    this.handleEvent({ varnix, source, keys: [], level, changeType: SelectionChangeType.Clear });
  }

  /**
   * Raises no event itself: that is left to the storage, which stays silent when nothing changes.
   * A change type outside the four has no effect.
   */
  handleEvent({ varnix, changeType, source, level, keys }: SelectionChange): void {
    // Before the storage is touched, so that the connection is known when its event comes back.
    this.connections.add(varnix);
    const change = {
      varnixKey: this.getKey(varnix),
      source,
      level,
      selectables: keysToSelectable(this.presentation, varnix, keys),
    };
    const storage = this.selectionStorage;
    if (changeType === SelectionChangeType.Add) storage.addToSelection(change);
    else if (changeType === SelectionChangeType.Remove) storage.removeFromSelection(change);
    else if (changeType === SelectionChangeType.Replace) storage.replaceSelection(change);
    else if (changeType === SelectionChangeType.Clear) storage.clearSelection(change);
  }

  /** Keeps the selection and the views of a model the same, until everybody who has asked for that ends it. */
  setSyncWithVarnixToolSelection(varnix: VarnixConnection, sync = true): void {
    // Works as a count: each call with true holds one more handler, each with false disposes of
    // the latest. After two with true and one with false the sync is still on. One with false too
    // many finds nothing to pop and does nothing.
    const held = this.syncs.get(varnix) ?? [];
    if (sync) this.syncs.set(varnix, [...held, holdSelectionHandler(varnix, this.selectionStorage)]);
    else held.pop()?.[Symbol.dispose]();
  }

  /** Keeps what is picked in views from reaching the selection until the result is disposed of. */
  suspendVarnixToolSelectionSync(varnix: VarnixConnection): Disposable & { dispose(): void } {
    // Without a sync at this moment nothing is suspended, and disposing of the result has no
    // effect. A sync that begins later isn't covered.
    const suspension = this.syncs.get(varnix)?.at(0)?.handler.suspendVarnixToolSelectionSync();
    const dispose = () => suspension?.[Symbol.dispose]();
    return { [Symbol.dispose]: dispose, dispose };
  }

  private async tell(args: StorageSelectionChangeEventArgs): Promise<void> {
    const { varnixKey, level, source, selectables, timestamp } = args;
    const varnix = [...this.connections].find((known) => this.getKey(known) === varnixKey);
    // Also spares the loading when nobody listens.
    if (!varnix || this.selectionChange.numberOfListeners === 0) return;
    try {
      // Listeners may ask for the whole selection, so its instances are loaded along with those of
      // the change. It is read when the queue gets here and may already contain later changes.
      const current = this.selectionStorage.getSelection({ varnixKey, level });
      await Promise.all([this.keys.load(current), this.keys.load(selectables)]);
    } catch (error) {
      // Listeners have to know of the others.
      UnexpectedErrors.handle(error);
    }
    // After a failed loading, selectables without loaded instances add no keys, and the event is
    // raised with the rest.
    const keys = this.keys.toKeySet(selectables);
    const changeType = changeTypes[args.changeType];
    this.selectionChange.raiseEvent({ varnix, keys, level, source, timestamp, changeType }, this);
  }

  private onClose(varnix: VarnixConnection, isOwner: boolean): void {
    if (isOwner) {
      // Has to come before the connection is deleted below, because `handleEvent` adds it to the
      // known ones again.
      this.clearSelection("Connection Close Event", varnix);
      // The clearing above names level 0 only; this removes the model from the storage altogether.
      this.selectionStorage.clearStorage({ varnixKey: this.getKey(varnix) });
    }
    this.connections.delete(varnix);
  }
}
