/*
 * Checks which parts of a sorted mesh get drawn for a view of all of it, of none and of a small
 * square. Points go into a vertex table, `sortTriangles` groups the indices into cells, and
 * `findVisibleTriangles` picks stretches of these, which are turned back into triangle numbers to
 * compare.
 */
import { describe, expect, test } from "vitest";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex } from "#common/render/FeatureIndex.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { sortTriangles } from "#common/render/table/sortTriangles.ts";
import { buildVertexTable } from "#common/render/table/VertexTable.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { findVisibleTriangles } from "./findVisibleTriangles.ts";

describe("findVisibleTriangles", () => {
  /** A floor of 60 × 60 triangles in a mixed order, and one large triangle below it. */
  const size = 60;
  const points = Array.from({ length: size * size }, (_, i) => {
    const [x, y] = [100 + (i % size), 200 + Math.floor(i / size)];
    return [Point3d.create(x, y, 1), Point3d.create(x + 1, y, 1), Point3d.create(x, y + 1, 2)];
  }).flat();
  points.push(Point3d.create(100, 200, 0), Point3d.create(160, 200, 0), Point3d.create(100, 260, 0));
  // 1009 and 3601 share no divisor, so each triangle comes up once.
  const triangles = Array.from({ length: points.length / 3 }, (_, i) => (i * 1009) % (points.length / 3));

  /** Whose x and y from `low` to `high` are seen, looking down without perspective. */
  const lookAt = (low: number, high: number) => {
    // From 20 to 30 the scale is 0.2 and the shift in x is -1 - 120 * 0.2 = -25, so that x = 120
    // lands on -1 and x = 130 on 1.
    const scale = 2 / (high - low);
    const [x, y] = [low + 100, low + 200].map((start) => -1 - start * scale);
    return Float32Array.of(scale, 0, 0, 0, 0, scale, 0, 0, 0, 0, 1, 0, x, y, 0, 1);
  };

  test.each([
    ["quantized", true],
    ["unquantized", false],
  ])("%s: draws what a view shows, and little else", (_, isQuantized) => {
    const stored = isQuantized ? QPoint3dList.fromPoints(points) : points;
    const table = buildVertexTable({ points: stored, colors: new ColorIndex(), features: new FeatureIndex() }, 4096);
    if (!table) throw new Error("The points don't fit into a table");
    const indices = Uint16Array.from(triangles.flatMap((i) => [3 * i, 3 * i + 1, 3 * i + 2]));
    const cells = sortTriangles(indices, table);
    const find = (low: number, high: number) => {
      // Without cells nothing is found, and the first expectation fails.
      const stretches = cells ? findVisibleTriangles(cells, lookAt(low, high)) : [];
      const found: number[] = [];
      for (let i = 0; i < stretches.length; i += 2)
        for (let at = stretches[i]; at < stretches[i + 1]; at += 3) found.push(indices[at] / 3);
      return found;
    };

    expect(find(-1, size + 1).toSorted((a, b) => a - b)).toEqual(triangles.toSorted((a, b) => a - b));
    expect(find(-20, -10)).toEqual([]);
    const part = new Set(find(20, 30));
    // The large triangle has the number 3600, which is row 60 here, so the expectation below names
    // it separately.
    const isShown = (i: number) => [i % size, Math.floor(i / size)].every((at) => at >= 20 && at < 30);
    expect(triangles.filter((i) => (isShown(i) || i === size * size) && !part.has(i))).toEqual([]);
    expect(part.size).toBeLessThan(triangles.length / 4);
  });
});
