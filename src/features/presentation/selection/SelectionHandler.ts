/*
 * Narrows the shared selection manager down to one component and one model: source name and
 * connection are fixed at construction, so calls carry only keys and a level. Changes are handed
 * straight to the manager and come back through its event, filtered by connection. No selection is
 * stored here, so reads give what the manager holds at that moment.
 */
import type { InstanceKey, NodeKey } from "#features/presentation/keys/Key.ts";
import type { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { SelectionChangeEventArgs, SelectionManager } from "./SelectionManager.ts";

export interface SelectionHandlerProps {
  readonly manager: SelectionManager;
  /** The source of the component's changes. */
  readonly name: string;
  readonly varnix: VarnixConnection;
  /** The ruleset by which the component shows what is selected. */
  readonly rulesetId?: string;
  readonly onSelect?: (args: SelectionChangeEventArgs) => void;
}

/** The selection of one model, as one component sees and changes it. */
export class SelectionHandler implements Disposable {
  readonly name: string;
  readonly varnix: VarnixConnection;
  readonly rulesetId: string | undefined;
  /** Called after each change, also one by the component itself. */
  onSelect: ((args: SelectionChangeEventArgs) => void) | undefined;
  private readonly manager: SelectionManager;
  private readonly stopListening: () => void;

  constructor({ manager, name, varnix, rulesetId, onSelect }: SelectionHandlerProps) {
    this.manager = manager;
    this.name = name;
    this.varnix = varnix;
    this.rulesetId = rulesetId;
    this.onSelect = onSelect;
    // Connections are compared as objects, not by key. `onSelect` is looked up at each event, so
    // it can be replaced or unset later without listening anew.
    this.stopListening = manager.selectionChange.addListener((args) => {
      if (args.varnix === varnix) this.onSelect?.(args);
    });
  }

  [Symbol.dispose](): void {
    // Only ends the callbacks; what the component has selected stays in the manager.
    this.stopListening();
  }

  getSelectionLevels(): number[] {
    return this.manager.getSelectionLevels(this.varnix);
  }

  getSelection(level?: number): KeySet {
    // An undefined level takes the manager's default, 0.
    return this.manager.getSelection(this.varnix, level);
  }

  addToSelection(keys: Iterable<InstanceKey | NodeKey>, level?: number): void {
    this.manager.addToSelection(this.name, this.varnix, keys, level);
  }

  removeFromSelection(keys: Iterable<InstanceKey | NodeKey>, level?: number): void {
    this.manager.removeFromSelection(this.name, this.varnix, keys, level);
  }

  replaceSelection(keys: Iterable<InstanceKey | NodeKey>, level?: number): void {
    this.manager.replaceSelection(this.name, this.varnix, keys, level);
  }

  clearSelection(level?: number): void {
    this.manager.clearSelection(this.name, this.varnix, level);
  }
}
