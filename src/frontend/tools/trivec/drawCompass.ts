/*
 * Builds the overlay graphics of the drawing aid: a compass in the unit space of its placement,
 * and a guide line directly in world coordinates. Both take a builder from the context, add
 * geometry and hand the builder back; without a builder nothing is drawn. Symbology applies to
 * what is added after it, so each `setSymbology` has to come before its shape.
 */
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

const xColor = ColorDef.from(220, 50, 47);
const yColor = ColorDef.from(60, 160, 40);

export interface CompassLook {
  /** Round for distances and angles, square for offsets. */
  readonly isPolar: boolean;
  /** Whether the point is on the axis. */
  readonly isOnX: boolean;
  readonly isOnY: boolean;
}

/** Draws a compass over the model. `placement` takes its radius of 1 to the world. */
export function drawCompass(context: DecorateContext, placement: Transform, look: CompassLook): void {
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay, placement);
  if (!builder) return;
  const { isPolar, isOnX, isOnY } = look;
  const contrast = context.viewport.getContrastToBackgroundColor();
  // Pairs both lists by index: (1, 1), (-1, 1), (-1, -1), (1, -1) and (1, 1) again, which closes
  // the fill and the outline.
  const square = [1, -1, -1, 1, 1].map((x, index) => Point3d.create(x, [1, 1, -1, -1, 1][index]));
  const circle = Arc3d.createXY(Point3d.createZero(), 1);
  const [frame, fill] = [contrast.withAlpha(150), contrast.withAlpha(20)];
  builder.setSymbology(fill, fill, 1);
  if (isPolar) builder.addArc(circle, true, true);
  else builder.addShape(square);
  builder.setSymbology(frame, frame, 1);
  if (isPolar) builder.addArc(circle, false, false);
  else builder.addLineString(square);
  // An axis reaches beyond the radius of 1 in either case, to 1.15 or, when hit, to 1.5 with a
  // thicker line.
  const drawAxis = (color: ColorDef, x: number, y: number, isHit: boolean) => {
    builder.setSymbology(color, color, isHit ? 5 : 3);
    const length = isHit ? 1.5 : 1.15;
    builder.addLineString([Point3d.createZero(), Point3d.create(length * x, length * y)]);
  };
  drawAxis(xColor, 1, 0, isOnX);
  drawAxis(yColor, 0, 1, isOnY);
  builder.setSymbology(contrast, contrast, 6);
  builder.addPointString([Point3d.createZero()]);
  context.addDecorationFromBuilder(builder);
}

/** Draws the line on which a point lines up with something. */
export function drawGuide(context: DecorateContext, from: Point3d, to: Point3d): void {
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay);
  if (!builder) return;
  const color = context.viewport.getContrastToBackgroundColor();
  builder.setSymbology(color, color, 1, LinePixels.Code2);
  builder.addLineString([from.clone(), to.clone()]);
  context.addDecorationFromBuilder(builder);
}
