import { ContextRotationId, TrivecHintBuilder } from "#frontend/tools/trivec/TrivecHintBuilder.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { FrameBuilder } from "#geometry/frames/FrameBuilder.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";

/** Returns the first loop whose plane holds the origin of a ray and is perpendicular to it. */
export function getMatchingLoop(loops: readonly Point3d[][], { origin, direction }: Ray3d): Point3d[] | undefined {
  return loops.find((loop) => {
    const face = PolygonOps.centroidAreaNormal(loop);
    if (!face?.direction.isParallelTo(direction, true)) return false;
    const plane = Plane3dByOriginAndUnitNormal.create(face.origin, face.direction);
    return plane !== undefined && Geometry.isSmallMetricDistance(plane.altitude(origin));
  });
}

/** Returns the direction along a face that goes to the right for somebody who looks at it, with its upper side up. */
export function getLoopPreferredX(loop: readonly Point3d[], outwardNormal: Vector3d): Vector3d | undefined {
  const frame = FrameBuilder.createRightHandedFrame(undefined, [...loop]);
  if (!frame) return undefined;
  const [x, y, z] = [frame.matrix.columnX(), frame.matrix.columnY(), frame.matrix.columnZ()];
  if (z.isParallelTo(Vector3d.unitZ(), true)) {
    const nearest = Math.abs(x.x) > Math.abs(y.x) ? x : y;
    return nearest.x < 0 ? nearest.negate() : nearest;
  }
  const [upOfX, upOfY] = [outwardNormal.unitCrossProduct(x), outwardNormal.unitCrossProduct(y)];
  const isX = upOfX !== undefined && upOfY !== undefined ? Math.abs(upOfX.z) > Math.abs(upOfY.z) : !upOfY;
  const [along, up] = isX ? [x, upOfX] : [y, upOfY];
  return up && up.z < 0 ? along.negate() : along;
}

/** Returns a point of a face in the middle of what a viewport shows of it; `undefined` when it shows nothing. */
export function findSeenCenter(viewport: ScreenViewport, loop: readonly Point3d[]): Point3d | undefined {
  const part = GrowableXYZArray.create([...loop]);
  viewport.getWorldFrustum().getRangePlanes(true, true, 0).clipConvexPolygonInPlace(part, new GrowableXYZArray());
  const face = PolygonOps.centroidAreaNormal(part);
  if (!face) return undefined;
  const outline = part.getPoint3dArray().map((point) => {
    const { x, y } = viewport.worldToView(point);
    return Point3d.create(x, y);
  });
  const seen = PolygonOps.centroidAreaNormal(outline)?.origin;
  const plane = Plane3dByOriginAndUnitNormal.create(face.origin, face.direction);
  // Seen edge on, it is a line.
  if (!seen || !plane) return face.origin;
  const ray = Ray3d.createStartEnd(viewport.viewToWorld(seen), viewport.viewToWorld({ ...seen, z: 1 }));
  const point = Point3d.createZero();
  return ray.intersectionWithPlane(plane, point) === undefined ? face.origin : point;
}

/** Returns the level from which heights count in a viewport. */
export function getWorldUpPlane(viewport: ScreenViewport): Plane3dByOriginAndUnitNormal | undefined {
  const up = TrivecHintBuilder.getContextRotation(ContextRotationId.Top, viewport)?.rowZ();
  const { view } = viewport;
  const acs = viewport.isContextRotationRequired ? view.auxiliaryCoordinateSystem : undefined;
  const origin = acs?.getOrigin() ?? (view.isSpatialView() ? view.varnix.globalOrigin : { x: 0, y: 0, z: 0 });
  return up && Plane3dByOriginAndUnitNormal.create(origin, up);
}
