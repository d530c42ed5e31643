import { beforeAll, describe, expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { readSurface } from "#native/tiles/bodies/readSurface.ts";
import { createGround } from "#native/tiles/testing/createGround.ts";
import { changeShape } from "./changeShape.ts";
import { createSurfaceShape } from "./createSurfaceShape.ts";
import { findOutlines } from "./findOutlines.ts";
import { identityMatrix, netEdge, type Shape } from "./Shape.ts";
import { areSurfacesReady, createSurface, findFewerTriangles, type Surface, simplifySurface } from "./Surface.ts";

beforeAll(() => areSurfacesReady);

type Row = readonly (readonly [x: number, y: number, z: number])[];

/** Bars with eight sides, each around points that follow x. */
function createBars(rows: readonly Row[], radius: number): Surface {
  const points: number[] = [];
  const triangles: number[] = [];
  for (const row of rows) {
    const first = points.length / 3;
    const last = first + 8 * (row.length - 1);
    for (const [x, y, z] of row)
      for (let side = 0; side < 8; side++)
        points.push(x, y + radius * Math.cos((side * Math.PI) / 4), z + radius * Math.sin((side * Math.PI) / 4));
    for (let at = first; at < last; at++) {
      const next = at % 8 === 7 ? at - 7 : at + 1;
      triangles.push(at, next, next + 8, at, next + 8, at + 8);
    }
    for (let i = 2; i < 8; i++) triangles.push(first, first + i, first + i - 1, last, last + i - 1, last + i);
  }
  return createSurface(Float64Array.from(points), Uint32Array.from(triangles));
}

/** The crown of a tree, upright. */
function createCrown(): Surface {
  const radii = [0.5, 2.5, 1.9, 0.15];
  const { points, triangles } = createBars([[1.5, 3.4, 6.3, 9.6].map((x) => [x, 0, 0])], 1);
  const placed = points.map(
    (_, i) => points[i % 3 === 2 ? i - 2 : i + 1] * (i % 3 === 2 ? 1 : radii[Math.floor(i / 24)]),
  );
  return createSurface(placed, triangles);
}

/** How bright a shape is, on average from all sides, where light comes from everywhere, the sun and the viewer. */
function measureBrightness({ points, normals, normalOfVertex, triangles }: Shape): number {
  const at = (list: Float64Array, i: number) => Vector3d.create(list[3 * i], list[3 * i + 1], list[3 * i + 2]);
  const toSun = Vector3d.create(0.4, 0.5, 0.8).normalize() ?? Vector3d.unitZ();
  let [light, area] = [0, 0];
  for (let side = 0; side < 16; side++) {
    const toEye = Vector3d.create(Math.cos((side * Math.PI) / 8), Math.sin((side * Math.PI) / 8), 0.2);
    for (let i = 0; i < triangles.length; i += 3) {
      const [a, b, c] = Array.from(triangles.subarray(i, i + 3), (vertex) => at(points, vertex));
      const seen = Math.max(b.minus(a).crossProduct(c.minus(a)).dotProduct(toEye), 0);
      area += 3 * seen;
      for (const vertex of triangles.subarray(i, i + 3)) {
        const normal = at(normals, normalOfVertex[vertex]);
        light +=
          seen * (0.6 + 0.5 * Math.max(normal.dotProduct(toSun), 0) + 0.2 * Math.max(normal.dotProduct(toEye), 0));
      }
    }
  }
  return light / area;
}

/** The sum of what each triangle covers of the plane that two axes lie in. */
function measureShadow({ points, triangles }: Surface, axis: 1 | 2, other: 0 | 1 = 0): number {
  let area = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = [3 * triangles[i], 3 * triangles[i + 1], 3 * triangles[i + 2]];
    const [x1, x2] = [points[b + other] - points[a + other], points[c + other] - points[a + other]];
    area += Math.abs(x1 * (points[c + axis] - points[a + axis]) - x2 * (points[b + axis] - points[a + axis])) / 2;
  }
  return area;
}

/** Six times the volume, from the first point. */
function measureVolume({ points, triangles }: Surface): number {
  let volume = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = Array.from(triangles.subarray(i, i + 3), (point) =>
      Vector3d.create(
        points[3 * point] - points[0],
        points[3 * point + 1] - points[1],
        points[3 * point + 2] - points[2],
      ),
    );
    volume += a.tripleProduct(b, c);
  }
  return volume;
}

test.each([4, 8])("a bar with %d sides is closed although its facets share no points", (sides) => {
  const rim = Array.from({ length: sides }, (_, i) => [
    Math.cos((2 * Math.PI * i) / sides),
    Math.sin((2 * Math.PI * i) / sides),
  ]);
  const points = [0, 1].flatMap((z) => rim.map(([x, y]) => [x, y, z]));
  const triangles = rim.flatMap((_, i) => {
    const next = (i + 1) % sides;
    const side = [i, next, next + sides, i, next + sides, i + sides];
    return i < 2 ? side : [...side, 0, i, i - 1, sides, sides + i - 1, sides + i];
  });
  const ownPoints = Float64Array.from(triangles.flatMap((point) => points[point]));
  expect(createSurface(ownPoints, Uint32Array.from(triangles.keys())).isClosed).toBe(true);
});

describe("simplifySurface", () => {
  test("keeps the thickness of a long cable that bends a little", () => {
    const row: Row = Array.from({ length: 126 }, (_, i) => [2 * i, 8 * Math.sin(i / 350), 250 * Math.sin(i / 450)]);
    const cable = createBars([row], 0.015);
    expect(cable.isClosed).toBe(true);
    const simpler = simplifySurface(cable, 0.002);
    expect(measureVolume(simpler) / measureVolume(cable)).toBeCloseTo(1, 1);
  });

  test("shows a thin wire that bends with few triangles from afar, and all of its length", () => {
    const row: Row = Array.from({ length: 181 }, (_, i) => [i / 9, 5 * Math.sin((i * Math.PI) / 180), 0]);
    const wire = createBars([row], 0.006);
    const simpler = simplifySurface(wire, 0.2);
    expect(simpler.triangles.length).toBeLessThan(wire.triangles.length / 10);
    expect(measureShadow(simpler, 1) / measureShadow(wire, 1)).toBeGreaterThan(0.3);
  });

  test("shows the crown of a tree from afar by few triangles that cover as much from the sides and from above", () => {
    const crown = createCrown();
    const simpler = simplifySurface(crown, 2);
    expect(simpler.triangles.length).toBe(12);
    const covers = [measureShadow(simpler, 1), measureShadow(simpler, 2), measureShadow(simpler, 2, 1)];
    const expected = [measureShadow(crown, 1), measureShadow(crown, 2), measureShadow(crown, 2, 1)];
    for (const [i, covered] of covers.entries()) expect(covered / expected[i]).toBeCloseTo(1, 1);
  });

  test.each([2, 1.2, 0.6, 0.4])(
    "shows the crown of a tree as brightly from afar as close by: off by %d m",
    (tolerance) => {
      const crown = createCrown();
      const simpler = createSurfaceShape(simplifySurface(crown, tolerance), 60);
      expect(simpler.triangles.length).toBeLessThan(crown.triangles.length / 1.5);
      expect(measureBrightness(simpler) / measureBrightness(createSurfaceShape(crown, 0))).toBeCloseTo(1, 1);
    },
  );

  test("shows a grating from afar by fewer, thicker bars that cover as much", () => {
    const rows = Array.from({ length: 60 }, (_, i): Row => [0, 3].map((x) => [x, 0.05 * i, 0]));
    const grating = createBars(rows, 0.005);
    const simpler = simplifySurface(grating, 0.1);
    expect(simpler.triangles.length).toBeLessThan(grating.triangles.length / 10);
    // Each bar has an upper and a lower side, the strips that represent them have one.
    for (const axis of [1, 2] as const)
      expect((2 * measureShadow(simpler, axis)) / measureShadow(grating, axis)).toBeCloseTo(1, 0);
    expect(simplifySurface(grating, 0.002).triangles.length).toBe(grating.triangles.length);
  });

  test("shows a trough of thin sheets from afar no longer than it is", () => {
    const profile = [0, 3, 0, 0, 8, 0, 8, 3, 7.8, 3, 7.8, 0.2, 0.2, 0.2, 0.2, 3];
    const points = [0, 5].flatMap((y) => Array.from({ length: 8 }, (_, i) => [profile[2 * i], y, profile[2 * i + 1]]));
    const ends = [0, 1, 6, 0, 6, 7, 1, 2, 5, 1, 5, 6, 2, 3, 4, 2, 4, 5];
    const sides = Array.from({ length: 8 }, (_, i) => [i, i + 8, ((i + 1) % 8) + 8, i, ((i + 1) % 8) + 8, (i + 1) % 8]);
    const triangles = [...ends, ...sides.flat(), ...ends.toReversed().map((point) => point + 8)];
    const trough = createSurface(Float64Array.from(points.flat()), Uint32Array.from(triangles));
    expect(trough.isClosed).toBe(true);
    for (const tolerance of [1.7, 3, 6]) {
      const { points } = simplifySurface(trough, tolerance);
      const lengths = [0, 1, 2].map((axis) => {
        const values = points.filter((_, i) => i % 3 === axis);
        return Math.max(...values) - Math.min(...values);
      });
      expect(Math.max(...lengths), `off by ${tolerance}`).toBeLessThan(8.1);
    }
  });

  test("keeps both broad sides of a thin slab in their places, as others may lie on it", () => {
    const corners = [0, 0.1].flatMap((z) => [...[0, 0, z, 16, 0, z], ...[16, 9, z, 0, 9, z]]);
    const quads = ["0321", "4567", "0154", "1265", "2376", "3047"].map((text) => Array.from(text, Number));
    const triangles = quads.flatMap(([a, b, c, d]) => [a, b, c, a, c, d]);
    const { points, triangles: shown } = simplifySurface(
      createSurface(Float64Array.from(corners), Uint32Array.from(triangles)),
      3,
    );
    const heights = Array.from({ length: shown.length / 3 }, (_, i) =>
      Array.from(shown.subarray(3 * i, 3 * i + 3), (point) => points[3 * point + 2]),
    );
    expect(heights).toEqual([0, 0, 0.1, 0.1].map((z) => [z, z, z]));
  });
});

test.each([
  ["large", (surface: Surface) => createSurfaceShape(surface, 40, { hasNet: true })],
  ["small", (surface: Surface) => findOutlines(createSurfaceShape(surface, 40), true)],
  [
    "large, then cut",
    (surface: Surface) =>
      expectDefined(changeShape(createSurfaceShape(surface, 40, { hasNet: true }), identityMatrix, (mesh) => mesh)),
  ],
])("the net of a %s ground that is simplified has no fans to its border, which keeps all points", (_, createShape) => {
  const { point, pointIndex } = createGround(64, (x, y) => [x, y, Math.cos(x / 9) * Math.cos(y / 9)]);
  const { points, triangles } = expectDefined(readSurface(Float64Array.from(point.flat()), pointIndex));
  const fewer = expectDefined(
    findFewerTriangles(points, triangles, { error: 0.3, leastIndices: 0, keepsBorder: true }),
  );
  const shape = createShape({ ...createSurface(points, fewer.triangles), deviation: fewer.deviation });
  const counts = new Map<string, number>();
  for (const [i, edge] of shape.edges.entries()) {
    if (edge !== netEdge) continue;
    for (const corner of [i, i % 3 === 2 ? i - 2 : i + 1]) {
      const key = shape.points.subarray(3 * shape.triangles[corner], 3 * shape.triangles[corner] + 3).join();
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
  }
  expect(counts.size).toBeGreaterThan(9);
  expect(Math.max(...counts.values())).toBeLessThan(20);
});

test.each([
  ["level ground has no net", 0, false],
  ["bent ground has a net", 0.1, true],
])("a part of %s where it meets other parts", (_, height, hasNet) => {
  const points = Float64Array.from([0, 0, 0, 1, 0, 0, 1, 1, height, 0, 1, 0]);
  const surface = createSurface(points, Uint32Array.from([0, 1, 2, 0, 2, 3]));
  const part = { ...surface, areSeams: new Uint8Array(4).fill(1) };
  expect(createSurfaceShape(part, 40, { hasNet: true }).edges.includes(netEdge)).toBe(hasNet);
});
