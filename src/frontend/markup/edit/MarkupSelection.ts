import type { Markup } from "#frontend/markup/Markup.ts";
import { markupProps } from "#frontend/markup/markupProps.ts";
import { addOutline, addSvg, type MarkupElement } from "#frontend/markup/svgElements.ts";
import { MarkupHandles } from "./MarkupHandles.ts";

/** The selected elements of a drawing, with a frame around each. A single one has handles. */
export class MarkupSelection {
  readonly elements = new Set<MarkupElement>();
  handles: MarkupHandles | undefined;
  private readonly markup: Markup;
  private frames: SVGGElement | undefined;

  constructor(markup: Markup) {
    this.markup = markup;
  }

  has(element: MarkupElement): boolean {
    return this.elements.has(element);
  }

  add(element: MarkupElement): void {
    this.elements.add(element);
    this.sizeChanged();
  }

  /** Returns whether the element was selected. */
  drop(element: MarkupElement): boolean {
    const wasSelected = this.elements.delete(element);
    if (wasSelected) this.sizeChanged();
    return wasSelected;
  }

  emptyAll(): void {
    this.elements.clear();
    this.clearEditors();
  }

  /** Selects one element alone. */
  restart(element: MarkupElement): void {
    this.elements.clear();
    this.add(element);
  }

  /** Replaces an element that is selected. */
  replace(oldElement: MarkupElement, newElement: MarkupElement): void {
    if (!this.has(oldElement)) return;
    const elements = [...this.elements].map((element) => (element === oldElement ? newElement : element));
    this.elements.clear();
    for (const element of elements) this.elements.add(element);
    this.sizeChanged();
  }

  /** Takes frames and handles away, for as long as elements are on the move. */
  clearEditors(): void {
    this.handles?.destroy();
    this.handles = undefined;
    this.frames?.remove();
    this.frames = undefined;
  }

  /** Draws frames and handles where the elements are now. */
  sizeChanged(): void {
    this.clearEditors();
    const elements = [...this.elements].filter(({ isConnected }) => isConnected);
    if (elements.length === 1) this.handles = new MarkupHandles(this.markup, elements[0]);
    else if (elements.length > 1) {
      this.frames = addSvg(this.markup.svgDecorations, "g", { "pointer-events": "none" });
      for (const element of elements) addOutline(this.frames, element, markupProps.handles.frame, 3);
    }
  }
}
