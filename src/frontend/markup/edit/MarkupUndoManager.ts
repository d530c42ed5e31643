import { QoEvent } from "#core/events/QoEvent.ts";
import type { MarkupElement } from "#frontend/markup/svgElements.ts";
import type { MarkupSelection } from "./MarkupSelection.ts";
import { AddAction, DeleteAction, ModifyAction, RepositionAction, type UndoAction } from "./undoActions.ts";

type Operation = readonly UndoAction[];

/** Keeps what was done to a drawing, to take it back step by step. Changes are noted within `performOperation`. */
export class MarkupUndoManager {
  /** Raised after each step, forth or back. */
  readonly onChanged = new QoEvent();
  private readonly selected: MarkupSelection;
  private readonly done: Operation[] = [];
  private readonly undone: Operation[] = [];
  private current: { readonly cmdName: string; readonly actions: UndoAction[] } | undefined;

  constructor(selected: MarkupSelection) {
    this.selected = selected;
  }

  get isUndoPossible(): boolean {
    return this.done.length > 0;
  }

  get isRedoPossible(): boolean {
    return this.undone.length > 0;
  }

  /** The name of what `doUndo` takes back. */
  get undoName(): string | undefined {
    return this.done.at(-1)?.[0].cmdName;
  }

  get redoName(): string | undefined {
    return this.undone.at(-1)?.[0].cmdName;
  }

  /** Makes one step of all that is noted while `change` runs. When it fails, nothing has changed. */
  performOperation(cmdName: string, change: () => void): void {
    if (this.current) {
      change();
      return;
    }
    const actions: UndoAction[] = [];
    this.current = { cmdName, actions };
    try {
      change();
    } catch (error) {
      for (const action of actions.toReversed()) action.reverse();
      throw error;
    } finally {
      this.current = undefined;
    }
    if (actions.length === 0) return;
    this.done.push(actions);
    this.undone.length = 0;
    this.selected.sizeChanged();
    this.onChanged.raiseEvent();
  }

  /** Notes an element that was added. */
  onAdded(element: MarkupElement): void {
    this.note((cmdName) => new AddAction(cmdName, this.selected, element));
  }

  /** Notes a copy that has taken the place of an element. */
  onModified(newElement: MarkupElement, oldElement: MarkupElement): void {
    this.note((cmdName) => new ModifyAction(cmdName, this.selected, newElement, oldElement));
  }

  /** Notes an element that will be removed. */
  onDeleted(element: MarkupElement): void {
    this.note((cmdName) => new DeleteAction(cmdName, this.selected, element));
  }

  /** Notes an element that was moved from a place among others. */
  onRepositioned(element: MarkupElement, oldPosition: number, oldParent: Element): void {
    this.note((cmdName) => new RepositionAction(cmdName, this.selected, element, oldPosition, oldParent));
  }

  /** Takes back the last step. Returns `false` when there is none. */
  doUndo(): boolean {
    return this.move(this.done, this.undone, (actions) => {
      for (const action of actions.toReversed()) action.reverse();
    });
  }

  doRedo(): boolean {
    return this.move(this.undone, this.done, (actions) => {
      for (const action of actions) action.reinstate();
    });
  }

  private note(makeAction: (cmdName: string) => UndoAction): void {
    if (!this.current) throw new Error("Changes of a drawing belong into an operation: call performOperation");
    this.current.actions.push(makeAction(this.current.cmdName));
  }

  private move(from: Operation[], to: Operation[], apply: (actions: Operation) => void): boolean {
    const operation = from.pop();
    if (!operation) return false;
    apply(operation);
    to.push(operation);
    this.selected.sizeChanged();
    this.onChanged.raiseEvent();
    return true;
  }
}
