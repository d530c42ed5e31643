/*
 * Checks that line strings dropped on a mesh, and rays shot at one, land where the geometry says
 * they must. A hilly terrain built once from seeded random heights serves the first group, while
 * the other tests build small flat floors or walls whose lengths and areas can be worked out by
 * hand. On the terrain, the ray query acts as a second opinion on the heights that the sweep
 * finds. The limit and the block count of the asynchronous sweep are shared state, so a test that
 * changes the limit has to put it back.
 */
import { describe, expect, test } from "vitest";
import { PolygonLocation } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import { PolyfaceQuery } from "./PolyfaceQuery.ts";

const random = seededRandom(4);
/**
 * An 11 by 11 grid, one height for each whole x and y from 0 to 10; the height at (i, j) is at 11
 * * i + j.
 */
const heights = Array.from({ length: 121 }, () => random.between(0, 3));

/** Hills over the square from 0 to 10. */
function createTerrain(): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  const at = (i: number, j: number) => Point3d.create(i, j, heights[11 * i + j]);
  for (let i = 0; i < 10; i++) {
    for (let j = 0; j < 10; j++) {
      // Both triangles share the diagonal from (i, j) to (i + 1, j + 1) and are counterclockwise
      // from above.
      builder.addTriangleFacet([at(i, j), at(i + 1, j), at(i + 1, j + 1)]);
      builder.addTriangleFacet([at(i, j), at(i + 1, j + 1), at(i, j + 1)]);
    }
  }
  return builder.claimPolyface();
}

const terrain = createTerrain();

/**
 * Starts at 99, well above the highest hill at 3, and is `undefined` beside the terrain.
 */
function heightAt(x: number, y: number): number | undefined {
  const ray = Ray3d.create(Point3d.create(x, y, 99), Vector3d.create(0, 0, -1));
  return PolyfaceQuery.intersectRay3d(terrain, ray)?.point.z;
}

describe("a line string dropped on a terrain", () => {
  // The second line lies at heights among the hills, so segments can pass through facets and be
  // split there. The third follows cell sides, then diagonals, so its pieces come from the facets
  // on both sides and must count once.
  test.each([
    ["across", pointsFromText("0.3,0.2,9 7.1,9.3,9 9.2,1.3,9")],
    ["through it", pointsFromText("0.3,0.2,1 7.1,9.3,2 9.2,1.3,1")],
    ["along edges and over corners", pointsFromText("1,0,9 1,5,9 6,10,9")],
  ])("gives one chain on it: %s", async (_, line) => {
    const chains = await PolyfaceQuery.asyncSweepLinestringToFacetsXYReturnChains(line, terrain);
    expect(chains).toHaveLength(1);
    const points = chains[0].points;
    // `slice(1)` shifts the indices, so `points[i]` is the point before `point`. Seen from above,
    // a gap or a doubled piece would change the sum.
    const length = points.slice(1).reduce((sum, point, i) => sum + point.distanceXY(points[i]), 0);
    expect(length).toBeCloseTo(line[0].distanceXY(line[1]) + line[1].distanceXY(line[2]));
    points.slice(1).forEach((point, i) => {
      const middle = point.interpolate(0.5, points[i]);
      // Middles are compared because a piece that missed a fold could still have both ends on the
      // terrain. Where the ray finds nothing, NaN makes the comparison fail.
      expect(middle.z).toBeCloseTo(heightAt(middle.x, middle.y) ?? Number.NaN);
    });
  });

  test("only the part over the terrain counts, and nothing without a line", async () => {
    const sum = (line: Point3d[]) =>
      PolyfaceQuery.sweepLinestringToFacetsXYReturnLines(line, terrain).reduce(
        (total, piece) => total + piece.startPoint().distanceXY(piece.endPoint()),
        0,
      );
    expect(sum(pointsFromText("-5,3.5 20,3.5"))).toBeCloseTo(10);
    expect(sum(pointsFromText("-5,3.5 -1,3.5"))).toBe(0);
    expect(sum(pointsFromText("5,3.5"))).toBe(0);
    expect(await PolyfaceQuery.asyncSweepLinestringToFacetsXYReturnChains(pointsFromText("5,3.5"), terrain)).toEqual(
      [],
    );
    // The count is reset even when a line has too few points to sweep.
    expect(PolyfaceQuery.awaitBlockCount).toBe(0);
  });

  test("nothing can be dropped on a wall", () => {
    const builder = PolyfaceBuilderBase.create();
    builder.addPolygon(pointsFromText("0,0,0 4,0,0 4,0,3 0,0,3"));
    const line = pointsFromText("-1,0,9 5,0,9");
    expect(PolyfaceQuery.sweepLineStringToFacetsXYReturnSweptFacets(line, builder.claimPolyface()).isEmpty).toBe(true);
  });

  test("lets others go on while it works", async () => {
    const limit = PolyfaceQuery.asyncWorkLimit;
    // A triangle within the range of the single segment counts as 1 * 3 = 3, so a block ends after
    // 17 of them, at 51.
    PolyfaceQuery.setAsyncWorkLimit(50);
    let others = 0;
    const timer = setInterval(() => others++, 0);
    await PolyfaceQuery.asyncSweepLinestringToFacetsXYReturnChains(pointsFromText("0,0.1 10,9.8"), terrain);
    clearInterval(timer);
    // Comes before the expectations, so that a failing one doesn't leave the small limit to later
    // tests.
    PolyfaceQuery.setAsyncWorkLimit(limit);
    expect(PolyfaceQuery.awaitBlockCount).toBeGreaterThan(1);
    expect(others).toBeGreaterThan(0);
  });

  test("the surface below it has the area between them", () => {
    const builder = PolyfaceBuilderBase.create();
    builder.addPolygon(pointsFromText("0,0,1 10,0,1 10,10,1 0,10,1"));
    const floor = builder.claimPolyface();
    const area = (line: string) =>
      PolyfaceQuery.sumFacetAreas(
        PolyfaceQuery.sweepLineStringToFacetsXYReturnSweptFacets(pointsFromText(line), floor),
      );
    // The floor is at 1 and each line is 4 long: a rectangle of 4 * 2, a triangle of 4 * 2 / 2,
    // two triangles of 2 * 1 / 2 on either side of the floor, and a panel without height.
    expect(area("1,1,3 5,1,3")).toBeCloseTo(8);
    expect(area("1,1,1 5,1,3")).toBeCloseTo(4);
    expect(area("1,1,0 5,1,2")).toBeCloseTo(2);
    expect(area("1,1,1 5,1,1")).toBe(0);
  });
});

test("a line string that moves sideways leaves lines on walls", () => {
  const builder = PolyfaceBuilderBase.create();
  builder.addPolygon(pointsFromText("0,0,0 4,0,0 4,0,3 0,0,3"));
  const wall = builder.claimPolyface();
  // Only the first segment crosses the wall, at x = 1, and leaves a line over its full height of
  // 3. The second starts beyond the wall and leads away from it.
  const lines = PolyfaceQuery.sweepLinestringToFacetsXYReturnLines(pointsFromText("1,-1,9 1,1,9 9,9,9"), wall);
  expect(lines).toHaveLength(1);
  expect(lines[0].curveLength()).toBeCloseTo(3);
  expect(lines[0].startPoint().x).toBeCloseTo(1);
});

describe("a ray meets a mesh", () => {
  const builder = PolyfaceBuilderBase.create();
  builder.addPolygon(pointsFromText("0,0,1 4,0,1 4,4,1 0,4,1"));
  builder.addPolygon(pointsFromText("0,0,2 4,0,2 4,4,2 0,4,2"));
  const floors = builder.claimPolyface();
  // The direction has length 2 and `a` counts in such steps: from 1.5 down to the floor at 1 is
  // 0.5 / 2 = 0.25.
  const down = (x: number, y: number, z: number) => Ray3d.create(Point3d.create(x, y, z), Vector3d.create(0, 0, -2));

  test.each([
    ["inside", down(1, 1, 4), 1, 1, PolygonLocation.InsidePolygon],
    ["on an edge", down(0, 1, 4), 1, 1, PolygonLocation.OnPolygonEdgeInterior],
    ["on a corner", down(4, 4, 4), 1, 1, PolygonLocation.OnPolygonVertex],
    ["from between", down(1, 1, 1.5), 0, 0.25, PolygonLocation.InsidePolygon],
    ["from below", Ray3d.create(Point3d.create(1, 1), Vector3d.create(0, 0, 2)), 0, 0.5, PolygonLocation.InsidePolygon],
    ["behind it", down(1, 1, 0), undefined, undefined, undefined],
    ["beside it", down(5, 1, 4), undefined, undefined, undefined],
  ])("%s", (_, ray, facetIndex, a, code) => {
    const detail = PolyfaceQuery.intersectRay3d(floors, ray, { needBarycentricCoordinates: true });
    expect([detail?.facetIndex, detail?.a, detail?.code]).toEqual([facetIndex, a, code]);
    if (!detail?.barycentricCoordinates) return;
    const corners = pointsFromText("0,0 4,0 4,4 0,4");
    // Weighting the corners by the coordinates must give back the point that was hit, and a
    // vertical ray keeps its x.
    const x = detail.barycentricCoordinates.reduce((sum, part, i) => sum + part * corners[i].x, 0);
    expect(x).toBeCloseTo(ray.origin.x);
  });

  test("facets that are not accepted are passed", () => {
    const options = { acceptIntersection: ({ facetIndex }: { facetIndex: number }) => facetIndex !== 1 };
    // Facet 1 is the nearer one from above, so refusing it must lead on to the floor below.
    expect(PolyfaceQuery.intersectRay3d(floors, down(1, 1, 4), options)?.facetIndex).toBe(0);
  });
});
