/*
 * Draws lines, rectangles, circles and ellipses from two points each. `RedlineTool` gathers the
 * points and asks for the markup, both for previews and at the end; the shared base picks the two
 * points, lets the concrete tool add its element, then styles it. Just the finished shape becomes
 * an undo step. A shape that is too small yields `undefined` and leaves nothing in the layer.
 */
import { addSvg, type MarkupElement } from "#frontend/markup/svgElements.ts";
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { MarkupTool } from "./MarkupTool.ts";
import { RedlineTool } from "./RedlineTool.ts";

/** Smaller shapes are slips of the hand. In units of the view box. */
const smallestSize = 1;
const corePrompts = `${coreToolTexts.tools}ElementSet.Prompts.`;

/** Draws a shape between two points. */
abstract class ShapeTool extends RedlineTool {
  /** The whole keys of what it says before and after the first point. */
  protected abstract readonly prompts: readonly [string, string];
  /**
   * Closed shapes get the active fill; open ones are drawn with none.
   */
  protected readonly isClosed: boolean = true;

  /** Returns `undefined` for a shape that is too small. */
  protected abstract addShape(layer: SVGGElement, first: XAndY, second: XAndY): MarkupElement | undefined;

  protected override showPrompt(): void {
    const [first, next] = this.prompts;
    this.provideToolAssistance(this._points.length === 0 ? first : next);
  }

  protected override createMarkup(layer: SVGGElement, { viewPoint }: QoButtonEvent, isDynamics: boolean): void {
    // A preview has just the first point stored and takes the pointer as the second. At the end
    // both are stored.
    const [first, second] = isDynamics ? [this._points[0], this.markup.convertVpToVb(viewPoint)] : this._points;
    const shape = this.addShape(layer, first, second);
    // Nothing was added, so there is nothing to style or record. The points are still there, which
    // makes `onDataButtonDown` restart the tool for a new first point.
    if (!shape) return;
    this.setCurrentStyle(shape, this.isClosed);
    if (!isDynamics) this.onAdded(shape);
  }
}

export class LineTool extends ShapeTool {
  static override toolId = "Markup.Line";
  static override iconSpec = "icon-line";
  protected override readonly prompts = [`${corePrompts}StartPoint`, `${corePrompts}EndPoint`] as const;
  protected override readonly isClosed = false;

  /**
   * Doesn't go through `getBox`, which would refuse a level line for its height of 0.
   */
  protected override addShape(layer: SVGGElement, first: XAndY, second: XAndY): MarkupElement {
    return addSvg(layer, "line", { x1: first.x, y1: first.y, x2: second.x, y2: second.y });
  }
}

const cornerPrompts = [`${corePrompts}StartCorner`, `${corePrompts}OppositeCorner`] as const;

export class RectangleTool extends ShapeTool {
  static override toolId = "Markup.Rectangle";
  static override iconSpec = "icon-rectangle";
  protected override readonly prompts = cornerPrompts;
  private readonly cornerRadius: number | undefined;

  /** The radius is in units of the view box; corners are square without it. */
  constructor(cornerRadius?: number) {
    super();
    this.cornerRadius = cornerRadius;
  }

  protected override addShape(layer: SVGGElement, first: XAndY, second: XAndY): MarkupElement | undefined {
    const box = getBox(first, second);
    const { cornerRadius } = this;
    return box && addSvg(layer, "rect", { ...box, rx: cornerRadius, ry: cornerRadius });
  }
}

/** Draws a circle about the first point, through the second one. */
export class CircleTool extends ShapeTool {
  static override toolId = "Markup.Circle";
  static override iconSpec = "icon-circle";
  protected override readonly prompts = [
    `${MarkupTool.toolKey}Circle.Prompts.FirstPoint`,
    `${MarkupTool.toolKey}Circle.Prompts.NextPoint`,
  ] as const;

  protected override addShape(layer: SVGGElement, first: XAndY, second: XAndY): MarkupElement | undefined {
    // A centre at (10, 10) and a second point at (13, 14) give a radius of 5.
    const r = Math.hypot(second.x - first.x, second.y - first.y);
    return r < smallestSize ? undefined : addSvg(layer, "circle", { cx: first.x, cy: first.y, r });
  }
}

/** Draws an ellipse into the box of two corners. */
export class EllipseTool extends ShapeTool {
  static override toolId = "Markup.Ellipse";
  static override iconSpec = "icon-ellipse";
  protected override readonly prompts = cornerPrompts;

  protected override addShape(layer: SVGGElement, first: XAndY, second: XAndY): MarkupElement | undefined {
    const box = getBox(first, second);
    if (!box) return undefined;
    // Corners at (50, 20) and (10, 40) make a box of 40 by 20 at (10, 20), so the radii are 20 and
    // 10 and the centre is (30, 30).
    const [rx, ry] = [box.width / 2, box.height / 2];
    return addSvg(layer, "ellipse", { cx: box.x + rx, cy: box.y + ry, rx, ry });
  }
}

/**
 * Takes two opposite corners in any order and returns the upper left one with the size, which is
 * never negative. Both sides must reach `smallestSize`: 40 by 0.5 is refused, 40 by 1 is not.
 */
function getBox(first: XAndY, second: XAndY) {
  const width = Math.abs(second.x - first.x);
  const height = Math.abs(second.y - first.y);
  if (width < smallestSize || height < smallestSize) return undefined;
  return { x: Math.min(first.x, second.x), y: Math.min(first.y, second.y), width, height };
}
