import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { MarkupSelection } from "./edit/MarkupSelection.ts";
import { MarkupUndoManager } from "./edit/MarkupUndoManager.ts";
import { loadDrawing } from "./markupFile.ts";
import {
  addSvg,
  getPosition,
  getScreenTransform,
  getTransform,
  type MarkupElement,
  type SvgAttributes,
  setAttributes,
  setTransform,
} from "./svgElements.ts";

/** What markup begins with, and what it gives back. */
export interface MarkupData {
  /** The size of the view that was marked up, in pixels. */
  readonly rect: { readonly width: number; readonly height: number };
  /** The drawing, as the text of an SVG file whose view box is `rect`. */
  readonly svg?: string;
  /** The picture below the drawing, as a data URL. */
  readonly image?: string;
}

/** The layer of the drawing over a viewport: above the graphics, below tool tips. */
const layerOrder = 35;
/** Keeps the drawing visible on whatever is below it. */
const halo = "filter:drop-shadow(0 0 1px #fff) drop-shadow(0 0 1.5px #fff)";

/** A drawing over a view while people work on it. */
export class Markup {
  readonly vp: ScreenViewport;
  /** Holds all of it; without this element the page has nothing of it. */
  readonly markupDiv: HTMLDivElement;
  readonly svgContainer: SVGSVGElement;
  /** What people have drawn. */
  readonly svgMarkup: SVGGElement;
  /** What the next point would add. */
  readonly svgDynamics: SVGGElement;
  /** What only helps to draw, such as handles. */
  readonly svgDecorations: SVGGElement;
  readonly selected: MarkupSelection;
  readonly undo: MarkupUndoManager;
  /** The view box. */
  readonly rect: MarkupData["rect"];
  /** Returns the name that people see of an action. */
  readonly getActionName: (name: string) => string;
  /** Changes the look of the text that people are typing, if there is one. */
  styleTyped: ((getAttributes: (element: Element) => SvgAttributes) => void) | undefined;
  private heldPicture: string | undefined;

  constructor(vp: ScreenViewport, getActionName: (name: string) => string, data?: MarkupData) {
    this.vp = vp;
    this.getActionName = getActionName;
    const { width, height } = data?.rect ?? vp.viewRect;
    this.rect = { width, height };
    const drawing = data?.svg === undefined ? [] : loadDrawing(data.svg).elements;
    this.markupDiv = document.createElement("div");
    this.markupDiv.className = "markup";
    Object.assign(this.markupDiv.style, {
      position: "absolute",
      inset: "0",
      zIndex: layerOrder,
      outline: "2px solid var(--dxu-accent, #27649c)",
      outlineOffset: "-2px",
      // A text that is typed beyond the edge would scroll the view away.
      overflow: "clip",
    });
    this.svgContainer = addSvg(this.markupDiv, "svg", {
      viewBox: `0 0 ${width} ${height}`,
      width: "100%",
      height: "100%",
    });
    this.svgContainer.style.display = "block";
    this.svgMarkup = addSvg(this.svgContainer, "g", { class: "markup-drawing", style: halo });
    this.svgDynamics = addSvg(this.svgContainer, "g", { "pointer-events": "none", style: halo });
    this.svgDecorations = addSvg(this.svgContainer, "g");
    this.svgMarkup.append(...drawing);
    this.holdPicture(data?.image);
    vp.vpDiv.append(this.markupDiv);
    this.selected = new MarkupSelection(this);
    this.undo = new MarkupUndoManager(this.selected);
  }

  /** Whether there is nothing in the drawing. */
  get isEmpty(): boolean {
    return this.svgMarkup.childElementCount === 0;
  }

  /**
   * The picture that the drawing belongs to, which hides the view: that of an opened drawing, or of the view before it
   * became another one. `undefined` while the view itself is there.
   */
  get image(): string | undefined {
    return this.heldPicture;
  }

  /** Lays a picture below the drawing, for good. */
  holdPicture(image: string | undefined): void {
    if (image === undefined || this.heldPicture !== undefined) return;
    this.heldPicture = image;
    const picture = addSvg(this.svgContainer, "image", { href: image, ...this.rect, preserveAspectRatio: "none" });
    this.svgContainer.prepend(picture);
  }

  destroy(): void {
    this.markupDiv.remove();
  }

  // Coordinates

  /** Returns the matrix from the viewport to the page. */
  getVpToScreenMtx(): DOMMatrix {
    const { left, top } = this.vp.vpDiv.getBoundingClientRect();
    return new DOMMatrix().translate(left, top);
  }

  /** Returns the matrix from the page to the view box, which all elements are drawn in. */
  screenToVbMtx(): DOMMatrix {
    return getScreenTransform(this.svgMarkup).inverse();
  }

  convertVpToVb({ x, y }: XAndY): DOMPoint {
    return this.screenToVbMtx().multiply(this.getVpToScreenMtx()).transformPoint({ x, y });
  }

  // What keys and buttons do with the selected elements

  deleteSelected(): void {
    this.change("delete", (elements) => {
      for (const element of elements) {
        this.undo.onDeleted(element);
        this.selected.drop(element);
        element.remove();
      }
    });
  }

  bringToFront(): void {
    this.change("bringToFront", (elements) => {
      for (const element of elements) this.moveTo(element, () => this.svgMarkup.append(element));
    });
  }

  sendToBack(): void {
    this.change("sendToBack", (elements) => {
      for (const element of elements.toReversed()) this.moveTo(element, () => this.svgMarkup.prepend(element));
    });
  }

  /** Makes a group of several elements, which is then selected. */
  groupSelected(): void {
    if (this.selected.elements.size < 2) return;
    this.change("group", (elements) => {
      const group = addSvg(this.svgMarkup, "g");
      elements.at(-1)?.after(group);
      this.undo.onAdded(group);
      for (const element of elements) this.moveTo(element, () => group.append(element));
      this.selected.restart(group);
    });
  }

  /** Puts copies of what groups hold in their place. */
  ungroupSelected(): void {
    this.change("ungroup", (elements) => {
      for (const group of elements) {
        if (!(group instanceof SVGGElement)) continue;
        const members = [...group.children].map((child) => child.cloneNode(true) as MarkupElement);
        this.undo.onDeleted(group);
        this.selected.drop(group);
        const outer = getTransform(group);
        group.before(...members);
        group.remove();
        for (const member of members) {
          setTransform(member, outer.multiply(getTransform(member)));
          this.undo.onAdded(member);
          this.selected.add(member);
        }
      }
    });
  }

  /** Gives what is selected or being typed other colours or widths. `getAttributes` gets each shape and text. */
  styleSelected(getAttributes: (element: Element) => SvgAttributes): void {
    this.styleTyped?.(getAttributes);
    this.change("style", (elements) => {
      for (const element of elements) {
        const copy = element.cloneNode(true) as MarkupElement;
        for (const shape of [copy, ...copy.querySelectorAll("*")])
          if (!(shape instanceof SVGGElement || shape instanceof SVGTSpanElement))
            setAttributes(shape, getAttributes(shape));
        if (copy.isEqualNode(element)) continue;
        element.replaceWith(copy);
        this.undo.onModified(copy, element);
      }
    });
  }

  /** Changes the selected elements, from the lowest to the topmost, in one step. */
  private change(actionName: string, apply: (elements: readonly MarkupElement[]) => void): void {
    const elements = [...this.selected.elements].sort((a, b) => getPosition(a) - getPosition(b));
    if (elements.length > 0) this.undo.performOperation(this.getActionName(actionName), () => apply(elements));
  }

  private moveTo(element: MarkupElement, move: () => void): void {
    const { parentElement } = element;
    if (!parentElement) return;
    const position = getPosition(element);
    move();
    this.undo.onRepositioned(element, position, parentElement);
  }
}
