import { QoEvent } from "#core/events/QoEvent.ts";
import { type Selectable, Selectables } from "./Selectables.ts";

interface SelectionPlace {
  /** The model; see `createVarnixKey`. */
  readonly varnixKey: string;
  /** 0 is what people select in views and trees. What they select within its content has level 1, and so on. */
  readonly level?: number;
}

interface SourcedPlace extends SelectionPlace {
  /** Who makes the change. */
  readonly source: string;
}

export interface SelectionChange extends SourcedPlace {
  readonly selectables: readonly Selectable[] | Selectables;
}

export interface StorageSelectionChangeEventArgs {
  readonly varnixKey: string;
  readonly level: number;
  readonly source: string;
  readonly changeType: "add" | "remove" | "replace" | "clear";
  /** What the selection was changed with; empty for "clear". */
  readonly selectables: Selectables;
  readonly timestamp: Date;
}

/**
 * What is selected, for each model and level. A change empties the deeper levels: these were selected in what the level
 * showed before.
 */
export interface SelectionStorage {
  /** Raised after each change. What changes nothing raises nothing. */
  readonly selectionChangeEvent: QoEvent<(args: StorageSelectionChangeEventArgs) => void>;
  /** The same object as long as the storage has the model. It follows all changes. */
  getSelection(place: SelectionPlace): Selectables;
  /** The levels at which something is selected, in ascending order. */
  getSelectionLevels(props: { readonly varnixKey: string }): number[];
  addToSelection(change: SelectionChange): void;
  removeFromSelection(change: SelectionChange): void;
  replaceSelection(change: SelectionChange): void;
  clearSelection(place: SourcedPlace): void;
  /** Forgets a model without telling anybody. */
  clearStorage(props: { readonly varnixKey: string }): void;
}

export function createStorage(): SelectionStorage {
  return new Storage();
}

type MutableSelectables = ReturnType<typeof Selectables.create>;

class Storage implements SelectionStorage {
  readonly selectionChangeEvent = new QoEvent<(args: StorageSelectionChangeEventArgs) => void>();
  private readonly models = new Map<string, MultiLevelSelectablesContainer>();

  getSelection({ varnixKey, level = 0 }: SelectionPlace): Selectables {
    return this.ensureContainer(varnixKey).getSelection(level);
  }

  getSelectionLevels({ varnixKey }: { readonly varnixKey: string }): number[] {
    return this.models.get(varnixKey)?.getSelectionLevels() ?? [];
  }

  addToSelection(change: SelectionChange): void {
    this.change("add", change, Selectables.addAll);
  }

  removeFromSelection(change: SelectionChange): void {
    this.change("remove", change, Selectables.removeAll);
  }

  replaceSelection(change: SelectionChange): void {
    this.change("replace", change, (selected, wanted) => {
      if (Selectables.areEqual(selected, wanted)) return false;
      Selectables.clear(selected);
      Selectables.addAll(selected, wanted);
      return true;
    });
  }

  clearSelection(place: SourcedPlace): void {
    if (this.ensureContainer(place.varnixKey).clear(place.level ?? 0)) this.tell("clear", place, Selectables.create());
  }

  clearStorage({ varnixKey }: { readonly varnixKey: string }): void {
    this.models.delete(varnixKey);
  }

  private change(
    changeType: StorageSelectionChangeEventArgs["changeType"],
    change: SelectionChange,
    apply: (selected: MutableSelectables, given: Selectables) => boolean,
  ): void {
    const { varnixKey, level = 0 } = change;
    const container = this.ensureContainer(varnixKey);
    const given = Selectables.create(change.selectables);
    if (!apply(container.getSelection(level), given)) return;
    container.clear(level + 1);
    this.tell(changeType, change, given);
  }

  private tell(
    changeType: StorageSelectionChangeEventArgs["changeType"],
    { varnixKey, level = 0, source }: SourcedPlace,
    selectables: Selectables,
  ): void {
    this.selectionChangeEvent.raiseEvent({
      varnixKey,
      level,
      source,
      changeType,
      selectables,
      timestamp: new Date(),
    });
  }

  private ensureContainer(varnixKey: string): MultiLevelSelectablesContainer {
    let container = this.models.get(varnixKey);
    if (!container) {
      container = new MultiLevelSelectablesContainer();
      this.models.set(varnixKey, container);
    }
    return container;
  }
}

/** The selection of one model. Levels are made when they are asked for, and stay. */
export class MultiLevelSelectablesContainer {
  private readonly levels = new Map<number, MutableSelectables>();

  getSelection(level: number): MutableSelectables {
    let selectables = this.levels.get(level);
    if (!selectables) {
      selectables = Selectables.create();
      this.levels.set(level, selectables);
    }
    return selectables;
  }

  /** Returns the levels that aren't empty, in ascending order. */
  getSelectionLevels(): number[] {
    const filled = this.levels.entries().filter(([, selectables]) => !Selectables.isEmpty(selectables));
    return [...filled.map(([level]) => level)].sort((a, b) => a - b);
  }

  /** Empties a level and all deeper ones. Returns whether there was anything. */
  clear(level: number): boolean {
    let hasChanged = false;
    for (const [stored, selectables] of this.levels)
      if (stored >= level) hasChanged = Selectables.clear(selectables) || hasChanged;
    return hasChanged;
  }
}
