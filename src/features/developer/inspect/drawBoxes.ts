import { Frustum } from "#common/frustum/Frustum.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { DecorateContext } from "#frontend/decorations/DecorateContext.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";

/** Returns the corners of a box in the world. */
export function getCorners(range: Range3d, toWorld: Transform): Point3d[] {
  const frustum = Frustum.fromRange(range);
  frustum.multiply(toWorld);
  return frustum.points;
}

/** Draws the edges of boxes, by their corners in the world, over the model. */
export function drawBoxes(context: DecorateContext, boxes: Iterable<readonly Point3d[]>, color: ColorDef): void {
  const builder = context.createGraphicBuilder(GraphicType.WorldOverlay);
  if (!builder) return;
  builder.setSymbology(color, color, 2);
  for (const corners of boxes) builder.addRangeBoxFromCorners(corners);
  context.addDecorationFromBuilder(builder);
}
