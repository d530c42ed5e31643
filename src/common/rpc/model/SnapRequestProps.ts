import type { Id64String } from "#core/ids/Id64.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";

/** What kind of point a snap looks for. The values are bits. */
export const SnapMode = {
  Nearest: 1,
  NearestKeypoint: 2,
  MidPoint: 4,
  Center: 8,
  Origin: 16,
  Bisector: 32,
  Intersection: 64,
  PerpendicularPoint: 128,
  TangentPoint: 256,
} as const;
export type SnapMode = (typeof SnapMode)[keyof typeof SnapMode];

/** How near the cursor is to the snap: only one in range is taken. */
export const SnapHeat = { None: 0, NotInRange: 1, InRange: 2 } as const;
export type SnapHeat = (typeof SnapHeat)[keyof typeof SnapHeat];

/** What kind of geometry a snap lies on. */
export const HitGeomType = { None: 0, Point: 1, Segment: 2, Curve: 3, Arc: 4, Surface: 5 } as const;
export type HitGeomType = (typeof HitGeomType)[keyof typeof HitGeomType];

/** Asks for the exact point of an element that is meant by a point near it. */
export interface SnapRequestProps {
  readonly element: Id64String;
  /** On the element, in the world: what people see under the cursor. */
  readonly hitPoint: XYZProps;
  /** The 16 coefficients, row by row, that take homogeneous points of the world to CSS pixels. */
  readonly worldToView: readonly number[];
  readonly modes: readonly SnapMode[];
  /** How near in the view a point must be to be `InRange`, in CSS pixels. */
  readonly hotDistance: number;
  /** Into how many parts `NearestKeypoint` divides segments and arcs. */
  readonly divisor: number;
  /** Further elements under the cursor, for their intersections with this one. */
  readonly others?: readonly Id64String[];
}

/** The point that was found. Points, normals and curves are in the world. */
export interface SnapResponseProps {
  readonly snapPoint: XYZProps;
  readonly snapMode: SnapMode;
  readonly heat: SnapHeat;
  readonly geomType?: HitGeomType;
  /** The type of the curve's parent, such as the surface that it bounds. */
  readonly parentGeomType?: HitGeomType;
  /** The normal of the surface. */
  readonly normal?: XYZProps;
  /** The curve that the point lies on. */
  readonly primitive?: GeometryProps;
  /** The element and the curve that cross this one, for an intersection. */
  readonly otherId?: Id64String;
  readonly otherPrimitive?: GeometryProps;
}
