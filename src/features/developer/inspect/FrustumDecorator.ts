/*
 * Records what a viewport shows when this is enabled and draws that record in the views, so that
 * one can move away and look at it from outside. Everything is worked out once, in the constructor
 * of the decoration: the frustum, the boxes of loaded tiles outside it and the lines where its
 * sides meet the ground. Drawing then just repeats the stored points. There is at most one such
 * record, held in a static field, and enabling again replaces it.
 */
import type { Frustum } from "#common/frustum/Frustum.ts";
import { Npc } from "#common/frustum/Npc.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { BackgroundMapGeometry } from "#frontend/view/mapServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { drawBoxes, getCorners } from "./drawBoxes.ts";

export interface FrustumDecorationOptions {
  /** Also draws the boxes of tiles that are loaded in addition to what the view shows. */
  readonly showPreloadFrustum?: boolean;
  /** Also draws the outline of what the view shows of the ground. */
  readonly showBackgroundIntersections?: boolean;
}

/** What a view shows at one moment, to look at it from elsewhere. */
class FrustumDecoration {
  private readonly frustum: Frustum;
  private readonly preloaded: readonly (readonly Point3d[])[];
  private readonly outlines: readonly (readonly Point3d[])[];

  constructor(viewport: ScreenViewport, options: FrustumDecorationOptions) {
    // The clone belongs to this decoration, so the viewport can move on without changing it.
    this.frustum = viewport.getWorldFrustum().clone();
    const geometry = viewport.displayStyle.getBackgroundMapGeometry();
    this.preloaded = options.showPreloadFrustum ? findTilesBeside(viewport, this.frustum) : [];
    // Without a geometry of the background map there is no ground to meet.
    this.outlines = options.showBackgroundIntersections && geometry ? findOutlines(this.frustum, geometry) : [];
  }

  decorate(context: DecorateContext): void {
    drawBoxes(context, [this.frustum.points], ColorDef.blue);
    drawBoxes(context, this.preloaded, ColorDef.green);
    const builder = context.createGraphicBuilder(GraphicType.WorldOverlay);
    builder?.setSymbology(ColorDef.red, ColorDef.red, 3);
    for (const outline of this.outlines) builder?.addLineString(outline);
    if (builder) context.addDecorationFromBuilder(builder);
  }
}

/** Shows what a view showed when this was enabled. */
export class FrustumDecorator implements ViewDecorator {
  private static instance: FrustumDecorator | undefined;
  /**
   * The points don't change after the constructor, so a drawing of them can be used again.
   */
  readonly useCachedDecorations = true;
  private readonly decoration: FrustumDecoration;

  private constructor(viewport: ScreenViewport, options: FrustumDecorationOptions) {
    this.decoration = new FrustumDecoration(viewport, options);
  }

  static get isEnabled(): boolean {
    const { instance } = FrustumDecorator;
    // The list is asked too, since the decorator may have been dropped by other means than
    // `disable`.
    return instance !== undefined && AppServices.viewManager.decorators.includes(instance);
  }

  static enable(viewport: ScreenViewport, options: FrustumDecorationOptions = {}): void {
    // Takes the old record out of the view manager before its reference is overwritten; nothing
    // else here could drop it later.
    FrustumDecorator.disable();
    FrustumDecorator.instance = new FrustumDecorator(viewport, options);
    AppServices.viewManager.addDecorator(FrustumDecorator.instance);
  }

  static disable(): void {
    const { instance } = FrustumDecorator;
    FrustumDecorator.instance = undefined;
    if (instance) AppServices.viewManager.dropDecorator(instance);
  }

  decorate(context: DecorateContext): void {
    this.decoration.decorate(context);
  }
}

/**
 * Returns the corners of tiles that have graphics but lie outside the frustum. The frustum's map
 * turns it into a cube from 0 to 1, so a tile is compared as a simple range: from 1.2 to 1.5 along
 * one axis is outside, from 0.9 to 1.2 is not. A frustum without such a map gives no boxes.
 */
function findTilesBeside(viewport: ScreenViewport, frustum: Frustum): Point3d[][] {
  const worldToNpc = frustum.toMap4d()?.transform0;
  const trees = new DisclosedTileTreeSet();
  trees.disclose(viewport);
  const boxes: Point3d[][] = [];
  const visit = (tile: Tile) => {
    // Children are visited even if their parent has no graphics or is in view.
    for (const child of tile.children ?? []) visit(child);
    if (!tile.hasGraphics || !worldToNpc) return;
    const corners = getCorners(tile.contentRange, tile.tree.location);
    // The range around the moved corners may be larger than the tile itself, so a tile close to
    // the frustum can count as seen.
    const seen = Range3d.createArray(corners.map((corner) => worldToNpc.multiplyPoint3dQuietNormalize(corner)));
    if (!seen.intersectsRange(new Range3d(0, 0, 0, 1, 1, 1))) boxes.push(corners);
  };
  for (const tree of trees) visit(tree.rootTile);
  return boxes;
}

/** Into how many pieces each side of the view is divided, and the way from the front to the rear. */
const numSteps = 32;

/** Returns the lines in which the sides of a frustum meet the ground. */
function findOutlines(frustum: Frustum, geometry: BackgroundMapGeometry): Point3d[][] {
  // In order around the view, so that each corner and the next one bound a side. Adding the bit 4
  // gives the front corner that belongs to a rear one.
  const sides = [Npc.LeftBottomRear, Npc.RightBottomRear, Npc.RightTopRear, Npc.LeftTopRear];
  // The last of these lines is the one being continued. A place without ground starts another, so
  // that a gap isn't bridged by a straight line.
  const outlines: Point3d[][] = [[]];
  sides.forEach((corner, index) => {
    const next = sides[(index + 1) % sides.length];
    // Includes both ends, so a side ends where the next one begins, and the last one closes the
    // outline.
    for (let i = 0; i <= numSteps; i++) {
      const rear = frustum.getCorner(corner).interpolate(i / numSteps, frustum.getCorner(next));
      const front = frustum.getCorner(corner | 4).interpolate(i / numSteps, frustum.getCorner(next | 4));
      const point = findGround(front, rear, geometry);
      if (point) outlines[outlines.length - 1].push(point);
      else outlines.push([]);
    }
  });
  // Several misses in a row leave empty lines behind, and a single point makes no line.
  return outlines.filter(({ length }) => length > 1);
}

/** Returns where a line first meets the ground. */
function findGround(begin: Point3d, end: Point3d, geometry: BackgroundMapGeometry): Point3d | undefined {
  // Where no height is known the point counts as not below the ground.
  const isBelow = (fraction: number) => (geometry.getPointHeight(begin.interpolate(fraction, end)) ?? 0) < 0;
  const startsBelow = isBelow(0);
  for (let i = 1; i <= numSteps; i++) {
    // Looks for the first step that ends on the other side than the front, which also works if the
    // front is below the ground.
    if (isBelow(i / numSteps) === startsBelow) continue;
    // The crossing lies between these two. Halving keeps `low` on the side of the beginning and
    // `high` on the other, and 40 halvings of 1/32 leave about 3e-14 of the line's length.
    let [low, high] = [(i - 1) / numSteps, i / numSteps];
    for (let step = 0; step < 40; step++) {
      const middle = 0.5 * (low + high);
      if (isBelow(middle) === startsBelow) low = middle;
      else high = middle;
    }
    return begin.interpolate(high, end);
  }
  // No step ended on the other side; the caller breaks its outline here.
  return undefined;
}
