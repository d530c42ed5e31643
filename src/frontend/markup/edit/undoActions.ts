import { getPosition, insertAt, type MarkupElement } from "#frontend/markup/svgElements.ts";
import type { MarkupSelection } from "./MarkupSelection.ts";

/** One change of the drawing that can be taken back and made again. It keeps its elements, removed ones too. */
export abstract class UndoAction {
  /** Names the operation that the change belongs to, for people. */
  readonly cmdName: string;
  protected readonly selected: MarkupSelection;

  constructor(cmdName: string, selected: MarkupSelection) {
    this.cmdName = cmdName;
    this.selected = selected;
  }

  abstract reverse(): void;
  abstract reinstate(): void;
}

/** An element that is in the drawing when the action is made. */
abstract class PlacedAction extends UndoAction {
  protected readonly element: MarkupElement;
  protected readonly parent: Element;
  protected readonly position: number;

  constructor(cmdName: string, selected: MarkupSelection, element: MarkupElement) {
    super(cmdName, selected);
    if (!element.parentElement) throw new Error(`"${cmdName}" changes an element that isn't in the drawing`);
    this.element = element;
    this.parent = element.parentElement;
    this.position = getPosition(element);
  }

  protected insert(): void {
    insertAt(this.parent, this.element, this.position);
  }

  protected remove(): void {
    this.selected.drop(this.element);
    this.element.remove();
  }
}

/** Made after the element was added. */
export class AddAction extends PlacedAction {
  override reverse(): void {
    this.remove();
  }

  override reinstate(): void {
    this.insert();
  }
}

/** Made before the element is removed. */
export class DeleteAction extends PlacedAction {
  override reverse(): void {
    this.insert();
  }

  override reinstate(): void {
    this.remove();
  }
}

/** Made after the element was moved to another place among the others. */
export class RepositionAction extends PlacedAction {
  private readonly oldPosition: number;
  private readonly oldParent: Element;

  constructor(
    cmdName: string,
    selected: MarkupSelection,
    element: MarkupElement,
    oldPosition: number,
    oldParent: Element,
  ) {
    super(cmdName, selected, element);
    this.oldPosition = oldPosition;
    this.oldParent = oldParent;
  }

  override reverse(): void {
    insertAt(this.oldParent, this.element, this.oldPosition);
    this.selected.drop(this.element);
  }

  override reinstate(): void {
    this.insert();
  }
}

/** Made after a changed copy has taken the place of an element. */
export class ModifyAction extends UndoAction {
  private readonly newElement: MarkupElement;
  private readonly oldElement: MarkupElement;

  constructor(cmdName: string, selected: MarkupSelection, newElement: MarkupElement, oldElement: MarkupElement) {
    super(cmdName, selected);
    this.newElement = newElement;
    this.oldElement = oldElement;
    selected.replace(oldElement, newElement);
  }

  override reverse(): void {
    this.newElement.replaceWith(this.oldElement);
    this.selected.replace(this.newElement, this.oldElement);
  }

  override reinstate(): void {
    this.oldElement.replaceWith(this.newElement);
    this.selected.replace(this.oldElement, this.newElement);
  }
}
