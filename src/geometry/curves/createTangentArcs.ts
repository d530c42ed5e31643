import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Arc3d } from "./Arc3d.ts";

/**
 * Two circular arcs that join smoothly, with the points and the tangents of an elliptic arc at two of its fractions. The
 * elliptic arc doesn't turn by more than 90 degrees between them.
 */
export function createTangentArcs(arc: Arc3d, fraction0: number, fraction1: number): [Arc3d, Arc3d] {
  const start = arc.fractionToPointAndUnitTangent(fraction0);
  const end = arc.fractionToPointAndUnitTangent(fraction1);
  // Going from either end along its tangent by the same length leads to two points whose middle is where the arcs meet.
  const chord = start.origin.vectorTo(end.origin);
  const along = chord.dotProduct(start.direction) + chord.dotProduct(end.direction);
  const turn = 1 - start.direction.dotProduct(end.direction);
  const chordSquared = chord.magnitudeSquared();
  const length = chordSquared / (along + Math.sqrt(along * along + 2 * turn * chordSquared));
  const joint = start.origin
    .plusScaled(start.direction, length)
    .interpolate(0.5, end.origin.plusScaled(end.direction, -length));
  const second = createArcAlongTangent(arc, end.origin, end.direction.negate(), joint);
  second.reverseInPlace();
  return [createArcAlongTangent(arc, start.origin, start.direction, joint), second];
}

/** The circular arc that leaves one point in a direction and leads to another point. */
function createArcAlongTangent(source: Arc3d, start: Point3d, tangent: Vector3d, end: Point3d): Arc3d {
  const chord = start.vectorTo(end);
  const along = chord.dotProduct(tangent);
  // Towards the center
  const across = chord.plusScaled(tangent, -along);
  const offset = across.magnitude();
  const radius = chord.magnitudeSquared() / (2 * offset);
  const vector0 = across.scale(-radius / offset);
  const arc = source.clone();
  arc.center = start.plusScaled(vector0, -1);
  arc.setVector0Vector90(vector0, tangent.scale(radius));
  arc.sweep.setStartEndRadians(0, 2 * Math.atan2(offset, along));
  return arc;
}
