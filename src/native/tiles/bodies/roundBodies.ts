import { countSides } from "#native/tiles/shapes/countSides.ts";
import { createRingShape } from "#native/tiles/shapes/createRingShape.ts";
import type { Matrix3x4 } from "#native/tiles/shapes/Shape.ts";
import type { Body, Look } from "./Body.ts";
import { keepByTolerance } from "./simpleBodies.ts";

/** Steps for part of a circle, fewer than `countSides` has for all of it. */
function countSteps(radius: number, sweep: number, tolerance: number): number {
  return Math.max(1, Math.ceil((countSides(radius, tolerance) * Math.abs(sweep)) / (2 * Math.PI) - 1e-9));
}

/**
 * A cone around z from 0 to 1.
 * @param matrix from there to the stream, of which the first two columns have length 1
 */
export function createConeBody(
  matrix: Matrix3x4,
  startRadius: number,
  endRadius: number,
  isCapped: boolean,
  look: Look,
): Body {
  const radius = Math.max(startRadius, endRadius);
  // In the scaled coordinates, where the height is 1.
  const slope = startRadius - endRadius;
  const size = Math.hypot(1, slope);
  return {
    look,
    matrix,
    breadth: 2 * radius,
    isCurved: true,
    getShape: keepByTolerance((tolerance) => {
      const sides = countSides(radius, tolerance);
      return createRingShape({ steps: 1, sides, isClosedAlong: false, isCapped }, (ring, side, result) => {
        const [c, s] = directionOf(side, sides);
        const r = ring === 0 ? startRadius : endRadius;
        result.set([r * c, r * s, ring, c / size, s / size, slope / size]);
      });
    }),
  };
}

/**
 * A sphere of radius 1 around the origin, or the part of it between two latitudes.
 * @param matrix from there to the stream
 */
export function createSphereBody(
  matrix: Matrix3x4,
  startLatitude: number,
  endLatitude: number,
  isCapped: boolean,
  look: Look,
): Body {
  const radius = Math.max(...[0, 1, 2].map((i) => Math.hypot(matrix[i], matrix[i + 4], matrix[i + 8])));
  const isClosed = isCapped || endLatitude - startLatitude > Math.PI - 1e-9;
  return {
    look,
    matrix,
    breadth: 2 * radius,
    isCurved: true,
    getShape: keepByTolerance((tolerance) => {
      const steps = Math.max(2, countSteps(radius, endLatitude - startLatitude, tolerance));
      const sides = countSides(radius, tolerance);
      return createRingShape({ steps, sides, isClosedAlong: false, isCapped, isClosed }, (ring, side, result) => {
        const latitude = startLatitude + ((endLatitude - startLatitude) * ring) / steps;
        const [c, s] = directionOf(side, sides);
        const [x, y, z] = [c * Math.cos(latitude), s * Math.cos(latitude), Math.sin(latitude)];
        result.set([x, y, z, x, y, z]);
      });
    }),
  };
}

/**
 * A bent pipe: a circle that turns about z, from the xz plane on.
 * @param matrix from there to the stream, rigid
 * @param sweep in radians, above 0
 */
export function createTorusBody(
  matrix: Matrix3x4,
  majorRadius: number,
  minorRadius: number,
  sweep: number,
  isCapped: boolean,
  look: Look,
): Body {
  const isClosedAlong = sweep > 2 * Math.PI - 1e-9;
  return {
    look,
    matrix,
    breadth: 2 * minorRadius,
    isCurved: true,
    getShape: keepByTolerance((tolerance) => {
      const steps = Math.max(isClosedAlong ? 3 : 1, countSteps(majorRadius + minorRadius, sweep, tolerance));
      const sides = countSides(minorRadius, tolerance);
      return createRingShape({ steps, sides, isClosedAlong, isCapped }, (ring, side, result) => {
        const turn = (sweep * ring) / steps;
        const [c, s] = [Math.cos(turn), Math.sin(turn)];
        // Counterclockwise as seen against the way of the pipe.
        const [out, up] = directionOf(side, sides);
        const distance = majorRadius + minorRadius * out;
        result.set([distance * c, distance * s, -minorRadius * up, out * c, out * s, -up]);
      });
    }),
  };
}

function directionOf(side: number, sides: number): [cosine: number, sine: number] {
  const angle = (2 * Math.PI * side) / sides;
  return [Math.cos(angle), Math.sin(angle)];
}
