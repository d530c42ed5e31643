/*
 * Compares `takeFronts` with a plain projection of the same random triangles, in a perspective and
 * in a parallel view. No triangle that is seen from its front may be missing, while some needless
 * ones are allowed.
 */
import { expect, test } from "vitest";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex } from "#common/render/FeatureIndex.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { sortTriangles } from "#common/render/table/sortTriangles.ts";
import { buildVertexTable } from "#common/render/table/VertexTable.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { takeFronts } from "./FrontTriangles.ts";

/** Column after column. */
const views: [name: string, toClip: number[]][] = [
  ["perspective", [1.2, 0.1, 0.3, 0.3, -0.2, 1.5, 0.1, 0.2, 0.4, 0.1, -1, -0.9, 3, -5, 20, 60]],
  ["parallel", [0.02, 0.003, 0.01, 0, -0.004, 0.03, 0.01, 0, 0.01, 0.005, -0.02, 0, -0.1, 0.05, 0.5, 1]],
];

test.each(views)("%s: takes all triangles that show their fronts, and few others", (_, toClip) => {
  let seed = 1;
  const random = () => {
    // The seed is fixed, so each run tests the same triangles. The product stays below 2^53 and is
    // therefore exact.
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  const points = Array.from({ length: 4000 }, () => {
    const center = [40 * random(), 40 * random(), 40 * random()];
    return Array.from({ length: 3 }, () => Point3d.create(...center.map((value) => value + random())));
  }).flat();
  const stored = QPoint3dList.fromPoints(points);
  const table = buildVertexTable({ points: stored, colors: new ColorIndex(), features: new FeatureIndex() }, 4096);
  if (!table) throw new Error("The points don't fit into a table");
  // No corners are shared, so a triangle's first index is a multiple of 3 that still names it
  // after sorting.
  const indices = Uint16Array.from(points, (_point, i) => i);
  const cells = sortTriangles(indices, table, true);
  if (!cells?.facings) throw new Error("The triangles weren't sorted");
  const result = new Uint16Array(indices.length);
  const count = takeFronts({ ...cells, facings: cells.facings }, indices, Float32Array.from(toClip), result);

  const toScreen = (point: Point3d) => {
    // Rows 0, 1 and 3 give x, y and w; depth doesn't matter here.
    const [x, y, w] = [0, 1, 3].map(
      (row) => toClip[row] * point.x + toClip[4 + row] * point.y + toClip[8 + row] * point.z + toClip[12 + row],
    );
    return [x / w, y / w];
  };
  const taken = new Set(result.subarray(0, count).filter((_index, i) => i % 3 === 0));
  const missing: number[] = [];
  let numFronts = 0;
  for (let i = 0; i < points.length; i += 3) {
    const corners = [0, 1, 2].map((corner) => toScreen(stored.unquantize(i + corner)));
    const [[ax, ay], [bx, by], [cx, cy]] = corners;
    const isInView = corners.some(([x, y]) => Math.abs(x) < 1 && Math.abs(y) < 1);
    // A positive cross product means counterclockwise corners, which is the front. Triangles seen
    // edge-on count as neither.
    if (!isInView || (bx - ax) * (cy - ay) <= (cx - ax) * (by - ay)) continue;
    numFronts++;
    if (!taken.has(i)) missing.push(i);
  }
  expect(missing).toEqual([]);
  // Without this, a view that shows nothing would pass.
  expect(numFronts).toBeGreaterThan(300);
  // With 500 fronts, fewer than 800 triangles may be taken.
  expect(taken.size).toBeLessThan(1.6 * numFronts);
});
