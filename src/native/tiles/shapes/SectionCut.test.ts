/*
 * Checks that a shape keeps its look where a section cut leaves it. The first test cuts a round
 * and a flat solid and compares the normals of the rest with those of the whole; the second counts
 * the net edges of a ground before and after a cut.
 */
import { beforeAll, expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { plainLook } from "#native/tiles/bodies/Body.ts";
import { readSurface } from "#native/tiles/bodies/readSurface.ts";
import { createSphereBody } from "#native/tiles/bodies/roundBodies.ts";
import { createGround } from "#native/tiles/testing/createGround.ts";
import { createSurfaceShape } from "./createSurfaceShape.ts";
import { getBoxShape } from "./prismShapes.ts";
import { SectionCut } from "./SectionCut.ts";
import { identityMatrix, netEdge, type Shape } from "./Shape.ts";
import { areSurfacesReady } from "./Surface.ts";

beforeAll(() => areSurfacesReady);

const sphere = createSphereBody(identityMatrix, -Math.PI / 2, Math.PI / 2, true, plainLook).getShape(1e-3) as Shape;

test.each([
  ["a sphere", sphere, (point: number[], normal: number[]) => normal.every((n, i) => Math.abs(n - point[i]) < 0.1)],
  ["a box", getBoxShape(true), (_: number[], normal: number[]) => normal.some((n) => Math.abs(n) > 0.999)],
])("%s looks as before beside a cut", (_, shape, isRight) => {
  // Far from the origin, where a model may be
  const place = [1, 0, 0, 500_000, 0, 1, 0, 5_600_000, 0, 0, 1, 0];
  // Keeps what lies at z = 0.3 and above. The closing face therefore looks down, which tells its
  // vertices from the others below.
  const cut = new SectionCut(JSON.stringify([{ planes: { clips: [[{ normal: [0, 0, 1], dist: 0.3 }]] } }]));
  const rest = expectDefined(cut.cutShape(shape, place));
  expect(rest.isClosed).toBe(true);
  // Round surfaces have fewer vertices than triangles, as these share them.
  expect(rest.points.length < rest.triangles.length).toBe(shape === sphere);
  rest.normalOfVertex.forEach((index, vertex) => {
    // Takes the translation off again, as `isRight` expects points around the origin: on the unit
    // sphere, the normal equals the point.
    const point = [0, 1, 2].map((axis) => rest.points[3 * vertex + axis] - place[4 * axis + 3]);
    const normal = [...rest.normals.subarray(3 * index, 3 * index + 3)];
    const isInCut = normal[2] < -0.99;
    if (isInCut) expect(point[2]).toBeCloseTo(0.3, 5);
    else expect(isRight(point, normal), `${point}: ${normal}`).toBe(true);
  });
});

test("the net of a ground stays beside a cut", () => {
  const side = 8;
  const { point, pointIndex } = createGround(side, (x, y) => [x, y, 0.1 * Math.cos(x) * Math.cos(y)]);
  const surface = expectDefined(readSurface(Float64Array.from(point.flat()), pointIndex));
  const ground = createSurfaceShape(surface, 40, { hasNet: true });
  const countNet = ({ edges }: Shape) => edges.filter((edge) => edge === netEdge).length;
  // Inner edges only: 2 * 8 * 7 along the squares and 64 diagonals make 176.
  expect(countNet(ground)).toBe(3 * side ** 2 - 2 * side);
  // Four columns of squares are left, and a part of the fifth.
  const cut = new SectionCut(JSON.stringify([{ planes: { clips: [[{ normal: [-1, 0, 0], dist: -4.4 }]] } }]));
  const rest = expectDefined(cut.cutShape(ground, identityMatrix));
  // The plane keeps x up to 4.4. Lines at x = 1 to 4 give 32 upright edges, seven inner lines
  // across five columns 35, and the diagonals 40: 107 in all. Edges along the cut itself don't
  // count.
  const [upright, level, slanting] = [4 * side, 5 * (side - 1), 5 * side];
  expect(countNet(rest)).toBe(upright + level + slanting);
});
