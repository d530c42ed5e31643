import type { Point2d } from "#geometry/foundation/Point2d.ts";

/** Receives a point of a curve, with its parameter angle if the curve has one. */
export type AnnounceFoot = (curvePoint: Point2d, radians?: number) => void;

/** An unbounded curve of the plane that is given by an equation. */
export abstract class ImplicitCurve2d {
  /** Calls the handler for each point of the curve at which the line to another point is perpendicular to the curve. */
  abstract emitPerpendiculars(spacePoint: Point2d, handler: AnnounceFoot): void;
}
