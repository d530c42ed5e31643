import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { ShapeParts } from "./prismShapes.ts";
import type { Shape } from "./Shape.ts";

const { Hidden, Visible, Silhouette, VisibleDuplicate } = VxtlEdgeVisibility;

/** A smooth surface between rings of points, as of spheres, cones and bent pipes. */
export interface RingSurface {
  /** How many steps lead from the first ring to the last. */
  readonly steps: number;
  readonly sides: number;
  /** Whether the last ring is the first one. */
  readonly isClosedAlong: boolean;
  /** Whether the first and the last ring are filled. */
  readonly isCapped: boolean;
  /** Whether it is closed without that, as a whole sphere is. */
  readonly isClosed?: boolean;
}

/** @param fill writes a point and the normal there, x, y, z each. Sides go counterclockwise as seen from the last ring */
export function createRingShape(
  { steps, sides, isClosedAlong, isCapped, isClosed = isCapped || isClosedAlong }: RingSurface,
  fill: (ring: number, side: number, result: Float64Array) => void,
): Shape {
  const parts = new ShapeParts();
  const rings = isClosedAlong ? steps : steps + 1;
  const points = new Float64Array(3 * rings * sides);
  const at = new Float64Array(6);
  for (let ring = 0; ring < rings; ring++)
    for (let side = 0; side < sides; side++) {
      fill(ring, side, at);
      points.set(at.subarray(0, 3), 3 * (ring * sides + side));
      parts.addVertex(at[0], at[1], at[2], parts.addNormal(at[3], at[4], at[5]));
    }

  const indexOf = (ring: number, side: number) => (ring % rings) * sides + (side % sides);
  const facetNormals = new Int32Array(steps * sides);
  for (let step = 0; step < steps; step++)
    for (let side = 0; side < sides; side++) {
      const corners = [
        indexOf(step, side),
        indexOf(step, side + 1),
        indexOf(step + 1, side + 1),
        indexOf(step + 1, side),
      ];
      facetNormals[step * sides + side] = addFacetNormal(parts, points, corners);
    }
  const normalOf = (step: number, side: number) => facetNormals[((step + steps) % steps) * sides + (side % sides)];
  const rim = isCapped ? VisibleDuplicate : Visible;
  for (let step = 0; step < steps; step++)
    for (let side = 0; side < sides; side++) {
      const a = indexOf(step, side);
      const b = indexOf(step, side + 1);
      const c = indexOf(step + 1, side + 1);
      const d = indexOf(step + 1, side);
      const isFirst = step === 0 && !isClosedAlong;
      const isLast = step === steps - 1 && !isClosedAlong;
      const own = normalOf(step, side);
      // Each facet brings its edges on the right and at the end. Those at poles have no length.
      if (!isSamePoint(points, a, b)) {
        parts.addTriangle(a, b, c, isFirst ? rim : VisibleDuplicate, Silhouette, Hidden);
        parts.addSilhouette(own, normalOf(step, side + 1));
      }
      if (isSamePoint(points, c, d)) continue;
      parts.addTriangle(a, c, d, Hidden, isLast ? rim : Silhouette, VisibleDuplicate);
      if (!isLast) parts.addSilhouette(own, normalOf(step + 1, side));
    }
  if (isCapped && !isClosedAlong) {
    addCap(parts, points, 0, sides, true);
    addCap(parts, points, (rings - 1) * sides, sides, false);
  }
  return parts.toShape(isClosed);
}

/** Fills a convex ring. */
function addCap(parts: ShapeParts, points: Float64Array, start: number, sides: number, isFirst: boolean): void {
  if (isSamePoint(points, start, start + 1)) return;
  const order = Array.from({ length: sides }, (_, i) => start + (isFirst ? sides - 1 - i : i));
  const normal = addFacetNormal(parts, points, [
    order[0],
    order[Math.floor(sides / 3)],
    order[Math.floor((2 * sides) / 3)],
  ]);
  const first = parts.vertexCount;
  for (const index of order) parts.addVertex(points[3 * index], points[3 * index + 1], points[3 * index + 2], normal);
  for (let i = 1; i + 1 < sides; i++)
    parts.addTriangle(
      first,
      first + i,
      first + i + 1,
      i === 1 ? Visible : Hidden,
      Visible,
      i + 2 === sides ? Visible : Hidden,
    );
}

function isSamePoint(points: Float64Array, a: number, b: number): boolean {
  const distance =
    Math.abs(points[3 * a] - points[3 * b]) +
    Math.abs(points[3 * a + 1] - points[3 * b + 1]) +
    Math.abs(points[3 * a + 2] - points[3 * b + 2]);
  return distance < 1e-9;
}

/** Adds the normal of the polygon with these corners, by its diagonals or its first corner. */
function addFacetNormal(parts: ShapeParts, points: Float64Array, corners: readonly number[]): number {
  const [a, b, c, d = a] = corners.map((corner) => 3 * corner);
  const [x, y, z] = [0, 1, 2].map((axis) => points[c + axis] - points[a + axis]);
  const [u, v, w] = [0, 1, 2].map((axis) => points[d + axis] - points[b + axis]);
  const normal = [y * w - z * v, z * u - x * w, x * v - y * u];
  const length = Math.hypot(...normal) || 1;
  return parts.addNormal(normal[0] / length, normal[1] / length, normal[2] / length);
}
