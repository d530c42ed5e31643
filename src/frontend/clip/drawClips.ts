/*
 * Draws the outlines of clips as decorations in a view. The `add` functions only put geometry into
 * a builder, while the `draw` functions create the builders, set the symbology before any geometry
 * goes in, and hand the result to the context. Existing clips go through `drawOutline`, which
 * draws the same geometry once within the scene and once more as a thin overlay, with the
 * selection and the flashed id of the viewport deciding about the overlay. A clip in the making
 * has its own pair of passes.
 */
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type GraphicBuilder, GraphicType } from "#frontend/render/GraphicBuilder.ts";
import { EditManipulator } from "#frontend/tools/EditManipulator.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** Whether a decoration is selected. */
export function isHilited(viewport: ScreenViewport, id?: Id64String): boolean {
  return id !== undefined && viewport.varnix.selectionSet.has(id);
}

/** Whether the cursor is over a decoration. */
export function isFlashed(viewport: ScreenViewport, id?: Id64String): boolean {
  return id !== undefined && viewport.flashedId === id;
}

/** Adds the edges of a prism between two heights, in the coordinates of the shape. */
export function addClipShape(builder: GraphicBuilder, shape: ClipShape, extents: Range1d): void {
  // The polygon repeats its first corner at the end, so both line strings close by themselves. A
  // square has five points here, and its first and last uprights coincide.
  const [low, high] = [extents.low, extents.high].map((z) => shape.polygon.map(({ x, y }) => Point3d.create(x, y, z)));
  for (const [i, point] of low.entries()) builder.addLineString([point, high[i]]);
  builder.addLineString(low);
  builder.addLineString(high);
}

/** Adds the outlines of loops, or the faces in them. */
export function addClipPlanesLoops(builder: GraphicBuilder, loops: readonly Point3d[][], outline: boolean): void {
  for (const loop of loops) {
    if (outline) builder.addLineString(loop);
    else builder.addShape(loop);
  }
}

/** Draws the edges of a shape. Those behind the model are dashed, until the shape is selected. */
export function drawClipShape(
  context: DecorateContext,
  shape: ClipShape,
  extents: Range1d,
  color: ColorDef,
  weight: number,
  id?: Id64String,
): void {
  const add = (builder: GraphicBuilder) => addClipShape(builder, shape, extents);
  drawOutline(context, { color, weight, id, placement: shape.transformFromClip }, add);
}

/** Draws where planes cut a view, in the same way. */
export function drawClipPlanesLoops(
  context: DecorateContext,
  loops: readonly Point3d[][],
  color: ColorDef,
  weight: number,
  dashed = false,
  fill?: ColorDef,
  id?: Id64String,
): void {
  if (loops.length === 0) return;
  drawOutline(context, { color, weight, id, dashed }, (builder) => addClipPlanesLoops(builder, loops, true));
  if (!fill) return;
  // The faces get a builder of their own without the id, so only the outline carries it.
  const builder = context.createGraphicBuilder(GraphicType.WorldDecoration);
  if (!builder) return;
  builder.setSymbology(fill, fill, 0);
  addClipPlanesLoops(builder, loops, false);
  context.addDecorationFromBuilder(builder);
}

interface Outline {
  readonly color: ColorDef;
  /** In pixels. */
  readonly weight: number;
  /**
   * Without an id the outline counts as neither selected nor flashed, so its overlay is drawn in
   * its own colour.
   */
  readonly id: Id64String | undefined;
  readonly placement?: Transform | undefined;
  /**
   * Affects only the pass within the scene, as the overlay is dashed in either case.
   */
  readonly dashed?: boolean;
}

/**
 * Calls `add` up to twice with different builders, so it has to add the same geometry each time.
 * The placement goes to both builders, which lets `add` work in local coordinates.
 */
function drawOutline(
  context: DecorateContext,
  { color, weight, id, placement, dashed }: Outline,
  add: (builder: GraphicBuilder) => void,
): void {
  const { viewport } = context;
  const seen = context.createGraphicBuilder(GraphicType.WorldDecoration, placement, id);
  if (!seen) return;
  seen.setSymbology(color, ColorDef.black, weight, dashed ? LinePixels.Code2 : undefined);
  add(seen);
  context.addDecorationFromBuilder(seen);
  if (isHilited(viewport, id)) return;
  const hidden = context.createGraphicBuilder(GraphicType.WorldOverlay, placement);
  if (!hidden) return;
  // The overlay stays one pixel wide whatever the weight is, and it alone changes colour under the
  // cursor.
  hidden.setSymbology(isFlashed(viewport, id) ? viewport.hilite.color : color, ColorDef.black, 1, LinePixels.Code2);
  add(hidden);
  context.addDecorationFromBuilder(hidden);
}

/** Draws the outline of a clip that people are making. */
export function drawNewClip(context: DecorateContext, points: readonly Point3d[]): void {
  const { viewport } = context;
  const color = EditManipulator.HandleUtils.adjustForBackgroundColor(ColorDef.white, viewport);
  const fill = viewport.hilite.color.withAlpha(25);
  const seen = context.createGraphicBuilder(GraphicType.WorldDecoration);
  const hidden = context.createGraphicBuilder(GraphicType.WorldOverlay);
  // Both builders have to exist before anything is added, so the outline is drawn with both passes
  // or not at all.
  if (!seen || !hidden) return;
  seen.setSymbology(color, fill, 3);
  seen.addLineString(points);
  context.addDecorationFromBuilder(seen);
  hidden.setSymbology(color.withAlpha(100), fill, 1, LinePixels.Code2);
  // A face needs at least three points; before that only the line shows. The fill is used here
  // alone, because the other builder gets no shape.
  if (points.length > 2) hidden.addShape(points);
  hidden.addLineString(points);
  context.addDecorationFromBuilder(hidden);
}
