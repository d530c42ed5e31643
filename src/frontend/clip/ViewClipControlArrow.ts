import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { GraphicType } from "#frontend/render/GraphicBuilder.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";

/** An arrow that people drag to move a side of a clip. */
export class ViewClipControlArrow {
  /** Where the arrow stands: for shapes in their own coordinates, otherwise in the world. */
  origin: Point3d;
  /** Out of what is kept, in the same coordinates. */
  direction: Vector3d;
  sizeInches: number;
  fill: ColorDef;
  outline: ColorDef;
  name: string;
  /** Another point of the same side, in the world, where the arrow stands while `origin` is out of sight. */
  floatingOrigin?: Point3d;

  constructor(
    origin: Point3d,
    direction: Vector3d,
    sizeInches: number,
    fill: ColorDef,
    outline: ColorDef,
    name: string,
  ) {
    this.origin = origin;
    this.direction = direction;
    this.sizeInches = sizeInches;
    this.fill = fill;
    this.outline = outline;
    this.name = name;
  }
}

/** Along the arrow and across it, in parts of its length. */
const arrowOutline = [
  [-0.1, -0.12],
  [0.52, -0.12],
  [0.52, -0.29],
  [1, 0],
  [0.52, 0.29],
  [0.52, 0.12],
  [-0.1, 0.12],
  [-0.1, -0.12],
] as const;

/**
 * Draws an arrow over everything. It is seen, and can be picked, also where it stands outside of the models. One that
 * points at the eye, or away from it, can't be dragged there and isn't drawn.
 * @param ray where the arrow stands and points, in the world
 */
export function drawControlArrow(
  context: DecorateContext,
  { sizeInches, fill, outline }: ViewClipControlArrow,
  ray: Ray3d,
  id: Id64String,
): void {
  const { viewport } = context;
  const start = viewport.worldToView(ray.origin);
  const length = viewport.pixelsFromInches(sizeInches);
  const tip = viewport.worldToView(ray.fractionToPoint(length * viewport.getPixelSizeAtPoint(ray.origin)));
  const [x, y] = [tip.x - start.x, tip.y - start.y];
  const seenLength = Math.hypot(x, y);
  if (!(seenLength > 0.12 * length)) return;
  const [along, across] = [x, y].map((part) => (part * length) / seenLength);
  const points = arrowOutline.map(([u, v]) =>
    Point3d.create(start.x + u * along - v * across, start.y + u * across + v * along),
  );
  const builder = context.createGraphicBuilder(GraphicType.ViewOverlay, undefined, id);
  if (!builder) return;
  builder.setSymbology(outline, fill, 2);
  builder.addShape(points);
  builder.addLineString(points);
  context.addDecorationFromBuilder(builder);
}
