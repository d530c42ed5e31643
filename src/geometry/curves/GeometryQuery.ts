import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";

/** The families of geometry. */
export type GeometryCategory =
  "pointCollection" | "curvePrimitive" | "curveCollection" | "bsurf" | "solid" | "polyface";

/** The root of all geometry: curves, collections of them, surfaces, solids, meshes and points. */
export abstract class GeometryQuery {
  abstract readonly geometryCategory: GeometryCategory;

  /** The box around the geometry, or around its image when a transform is given. */
  range(transform?: Transform, result?: Range3d): Range3d {
    const range = Range3d.createNull(result);
    this.extendRange(range, transform);
    return range;
  }

  /** Grows a box until it holds the geometry, or its image when a transform is given. */
  abstract extendRange(range: Range3d, transform?: Transform): void;

  /** False, with nothing changed, when the geometry can't take the transform. */
  abstract tryTransformInPlace(transform: Transform): boolean;

  /** A deep copy. */
  abstract clone(): GeometryQuery;

  /** A transformed copy; `undefined` when the geometry can't take the transform. */
  cloneTransformed(transform: Transform): GeometryQuery | undefined {
    const copy = this.clone();
    return copy.tryTransformInPlace(transform) ? copy : undefined;
  }

  /** Whether the other geometry is of the same class and has the same data within tolerances. */
  abstract isAlmostEqual(other: GeometryQuery): boolean;

  /** Calls the operation of the handler for this class of geometry, and returns what that returns. */
  abstract dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined;
}
