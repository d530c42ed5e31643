import type { ReactNode } from "react";
import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { type Layer, layers } from "#ui/kit/overlay/overlays.ts";

export interface DialogInfo {
  readonly id: string;
  readonly reactNode: ReactNode;
  /** The document in whose window the dialog is shown. */
  readonly parentDocument: Document;
}

let lastNumber = 0;

/** The open dialogs of one kind. A `DialogRenderer` in each window shows those that belong there. */
export class DialogManager {
  /** Raised when a dialog was opened or closed. */
  readonly onDialogChangedEvent = new QoUiEvent();
  private list: readonly DialogInfo[] = [];

  /** In the order in which they were opened. Each change makes another list. */
  get dialogs(): readonly DialogInfo[] {
    return this.list;
  }

  /** Calls back after each change. Returns a function that ends that. */
  readonly subscribe = (onChange: () => void): (() => void) => this.onDialogChangedEvent.addListener(onChange);

  get dialogCount(): number {
    return this.list.length;
  }

  /** Opens a dialog above the others, in place of the one with the same id. Returns its id. */
  readonly open = (reactNode: ReactNode, id = `Dialog-${++lastNumber}`, parentDocument = document): string => {
    this.change([...this.list.filter((dialog) => dialog.id !== id), { id, reactNode, parentDocument }]);
    return id;
  };

  readonly closeAll = (): void => {
    if (this.list.length > 0) this.change([]);
  };

  /** Returns whether there was such a dialog. */
  protected remove(id: string | undefined): boolean {
    const others = this.list.filter((dialog) => dialog.id !== id);
    if (others.length === this.list.length) return false;
    this.change(others);
    return true;
  }

  protected change(dialogs: readonly DialogInfo[]): void {
    this.list = dialogs;
    this.onDialogChangedEvent.emit();
  }
}

/** Dialogs that have to be answered before the page goes on. */
class ModalDialogManager extends DialogManager {
  /** Closes the dialog that was opened last. It may be handed on as a callback. */
  readonly close = (): void => {
    this.remove(this.dialogs.at(-1)?.id);
  };

  /** Closes one dialog, wherever it lies. Returns whether there was one. */
  readonly closeById = (id: string): boolean => this.remove(id);
}

/** Dialogs that leave the page usable. The one that was pressed last lies above the others. */
class ModelessDialogManager extends DialogManager {
  private readonly lowest: number;
  /** The ids of the dialogs, the topmost last. */
  private order: readonly string[] = [];

  constructor(layer: Layer) {
    super();
    this.lowest = layers[layer];
  }

  /** Returns whether there was such a dialog. */
  readonly close = (id: string): boolean => this.remove(id);

  /** Returns the z-index of a dialog. It changes with the order of the dialogs: subscribe to know. */
  readonly getZIndex = (id: string): number => {
    const place = this.order.indexOf(id);
    return this.lowest + 1 + (place < 0 ? this.order.length : place);
  };

  /** Brings the dialog that was pressed above the others. `update` is called if it wasn't there. */
  readonly handlePointerDownEvent = (_event: unknown, id: string, update?: () => void): void => {
    if (this.order.at(-1) === id) return;
    this.order = [...this.order.filter((other) => other !== id), id];
    this.onDialogChangedEvent.emit();
    update?.();
  };

  /** A dialog that opens again lies above the others, and not where it was before. */
  protected override change(dialogs: readonly DialogInfo[]): void {
    const opened = dialogs.filter((dialog) => !this.dialogs.includes(dialog)).map(({ id }) => id);
    const closed = this.dialogs.filter((dialog) => !dialogs.includes(dialog)).map(({ id }) => id);
    const others = this.order.filter((id) => !opened.includes(id) && !closed.includes(id));
    this.order = [...others, ...opened];
    super.change(dialogs);
  }
}

export const modalDialogs = new ModalDialogManager();
export const modelessDialogs = new ModelessDialogManager("dialog");
/** The dialogs that hold views of a model. */
export const contentDialogs = new ModelessDialogManager("view-content-dialog");
