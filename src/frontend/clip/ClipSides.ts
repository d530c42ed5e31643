import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import type { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import type { ClipVector } from "#geometry/clip/ClipVector.ts";
import type { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { ViewClipTool } from "./ViewClipTool.ts";

interface Anchors {
  /** Where each side has its handle: the direction leads out of what is kept. Shapes have them in their own coordinates. */
  readonly anchors: readonly Ray3d[];
}

interface ShapeSides extends Anchors {
  readonly shape: ClipShape;
  readonly extents: Range1d;
}

interface PlaneSides extends Anchors {
  readonly shape?: undefined;
  readonly planes: ConvexClipPlaneSet;
  /** Where the planes cut what the view shows, each closed. */
  readonly loops: readonly Point3d[][];
}

/** The sides of a clip that people can edit. */
export type ClipSides = ShapeSides | PlaneSides;

/** Returns the sides of a clip that is a single shape or convex; `undefined` for others. */
export function readClipSides(clip: ClipVector, viewRange: Range3d): ClipSides | undefined {
  const shape = ViewClipTool.isSingleClipShape(clip);
  if (shape) return shape.isMask ? undefined : readShape(shape, viewRange);
  const planes = ViewClipTool.isSingleConvexClipPlaneSet(clip);
  return planes && planes.planes.length > 0 ? readPlanes(planes, viewRange) : undefined;
}

/** The sides in the order of the polygon, then the lower and the upper end. */
function readShape(shape: ClipShape, viewRange: Range3d): ShapeSides | undefined {
  const extents = ViewClipTool.getClipShapeExtents(shape, viewRange);
  const { polygon } = shape;
  const area = PolygonOps.areaXY([...polygon]);
  if (extents.isNull || !area) return undefined;
  const middle = (extents.low + extents.high) / 2;
  const anchors = polygon.slice(1).map((end, i) => {
    const start = polygon[i];
    const out = Vector3d.create(end.y - start.y, start.x - end.x).scale(Math.sign(area));
    out.normalizeInPlace();
    return Ray3d.create(Point3d.create((start.x + end.x) / 2, (start.y + end.y) / 2, middle), out);
  });
  const center = PolygonOps.centroidAreaNormal([...polygon])?.origin ?? polygon[0];
  for (const [z, up] of [
    [extents.low, -1],
    [extents.high, 1],
  ])
    anchors.push(Ray3d.create(Point3d.create(center.x, center.y, z), Vector3d.create(0, 0, up)));
  return { shape, extents, anchors };
}

function readPlanes(planes: ConvexClipPlaneSet, viewRange: Range3d): PlaneSides {
  const loops: Point3d[][] = [];
  const anchors = planes.planes.map((plane) => {
    const loop = cutByPlane(planes, plane, viewRange);
    if (loop) loops.push(loop);
    const center = loop && PolygonOps.centroidAreaNormal(loop)?.origin;
    const origin =
      center ?? plane.getPlane3d().projectPointToPlane(viewRange.isNull ? Point3d.createZero() : viewRange.center);
    return Ray3d.create(origin, plane.inwardNormalRef.negate());
  });
  return { planes, loops, anchors };
}

function cutByPlane(planes: ConvexClipPlaneSet, plane: ClipPlane, range: Range3d): Point3d[] | undefined {
  const whole = plane.intersectRange(range);
  if (!whole) return undefined;
  const part = new GrowableXYZArray();
  planes.polygonClip(whole, part, undefined, plane);
  if (part.length < 3) return undefined;
  part.pushWrap(1);
  return part.getPoint3dArray();
}
