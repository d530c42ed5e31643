/*
 * Draws the markers for locating a model. The monument point and the north arrow are built in
 * small unit coordinates and placed by createFrame(), which keeps their size on the screen
 * constant at any zoom. The top face of a volume is drawn directly in world coordinates, and the
 * warning triangle in pixels on the 2d canvas. Nothing is kept between calls, so callers draw
 * again for each decorate pass.
 */
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { getMeasureColors } from "#frontend/measure/measureColors.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisIndex } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";

/** Returns coordinates around a point in which 1 is as many inches on the screen, turned about z. */
function createFrame({ viewport }: DecorateContext, point: Point3d, inches: number, angle: Angle): Transform {
  // Pixels times the world length of a pixel at the point gives a world length: if 0.25 inches are
  // 24 pixels and a pixel covers 0.5 metres there, one unit is 12 metres.
  const scale = viewport.pixelsFromInches(inches) * viewport.getPixelSizeAtPoint(point);
  return Transform.createOriginAndMatrix(
    point,
    Matrix3d.createRotationAroundAxisIndex(AxisIndex.Z, angle).scaleColumns(scale, scale, scale),
  );
}

/** Draws the point of the model that is tied to a place on the earth: a cross in a circle. */
export function drawMonumentPoint(
  context: DecorateContext,
  point: Point3d,
  scaleFactor: number,
  id?: Id64String,
): void {
  // The 45 degrees turn the upright cross below into an X. A growing scaleFactor makes the marker
  // pulse.
  const frame = createFrame(context, point, 0.25 * scaleFactor, Angle.createDegrees(45));
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, frame, id);
  if (!builder) return;
  builder.setSymbology(ColorDef.white, ColorDef.from(0, 0, 0, 150), 1);
  // The backing disc comes first and is wider than the circle of 0.5, which leaves a rim that sets
  // the white lines off from the model.
  builder.addArc(Arc3d.createXY(Point3d.createZero(), 0.7), true, true);
  builder.setSymbology(ColorDef.white, ColorDef.white, 2);
  builder.addArc(Arc3d.createXY(Point3d.createZero(), 0.5), false, false);
  builder.addLineString([Point3d.create(0.5, 0), Point3d.create(-0.5, 0)]);
  builder.addLineString([Point3d.create(0, 0.5), Point3d.create(0, -0.5)]);
  context.addDecorationFromBuilder(builder);
}

/** Draws the needle of a compass. */
export function drawNorthArrow(context: DecorateContext, { origin, direction }: Ray3d, id?: Id64String): void {
  // The needle is modelled along +y while atan2 measures from +x, hence the quarter turn less.
  // Direction (1, 0) gives 0 - 90 = -90 degrees, which turns the tip from (0, 1) to (1, 0).
  const angle = Angle.createRadians(Math.atan2(direction.y, direction.x) - Math.PI / 2);
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, createFrame(context, origin, 0.6, angle), id);
  if (!builder) return;
  const { line, border } = getMeasureColors(context.viewport);
  const [tip, notch] = [Point3d.create(0, 1), Point3d.create(0, -0.15)];
  // Two halves share the edge from tip to notch and differ only in fill, so the needle looks
  // folded. The notch at -0.15 lies above the corners at -0.4, which makes the tail concave.
  for (const [side, fill] of [
    [-0.4, line],
    [0.4, border],
  ] as const) {
    const half = [tip, Point3d.create(side, -0.4), notch, tip];
    builder.setSymbology(line, fill, 2);
    builder.addShape(half);
    builder.addLineString(half);
  }
  context.addDecorationFromBuilder(builder);
}

/** Marks the top of a volume that is too long or too wide. */
export function drawAreaTooLarge(context: DecorateContext, range: Range3d): void {
  const builder = context.createGraphicBuilder(GraphicType.WorldDecoration);
  if (!builder) return;
  const color = ColorDef.red.withAlpha(50);
  const corners = range.corners();
  builder.setSymbology(color, color, 1);
  // The indices pick the corners of one face out of the range's eight, in order around its edge.
  builder.addShape(Range3d.faceCornerIndices(5).map((index) => corners[index]));
  context.addDecorationFromBuilder(builder);
}

/** Draws a warning triangle. */
export function drawExtentTooLarge(context: DecorateContext, point: Point3d, size: number): void {
  const { x, y } = context.viewport.worldToView(point);
  const drawDecoration = (canvas: CanvasRenderingContext2D) => {
    Object.assign(canvas, { lineWidth: 4, lineCap: "round", strokeStyle: "rgba(255,0,0,.75)" });
    Object.assign(canvas, { fillStyle: "rgba(255,255,255,.75)", shadowColor: "black", shadowBlur: 5 });
    // Canvas y grows downwards, so the negative y is the apex: size 10 gives (0, -10), (-10, 10)
    // and (10, 10).
    const triangle = new Path2D(`M0 ${-size}L${-size} ${size}L${size} ${size}L0 ${-size}`);
    canvas.fill(triangle);
    // Only the fill casts a shadow; left on, it would blur the outline and the mark too.
    canvas.shadowBlur = 0;
    canvas.stroke(triangle);
    Object.assign(canvas, { strokeStyle: "black", lineWidth: 3 });
    // An exclamation mark: for size 10 a bar from -2 to 3 and a dash from 7 to 7.5, which the
    // round caps turn into a dot.
    canvas.stroke(new Path2D(`M0 ${-0.2 * size}V${0.3 * size}M0 ${0.3 * size + 4}V${0.3 * size + 4.5}`));
  };
  // Whole pixels plus a half keep the lines crisp and stop the sign from shimmering as the view
  // moves.
  context.addCanvasDecoration({ position: { x: Math.floor(x) + 0.5, y: Math.floor(y) + 0.5 }, drawDecoration });
}
