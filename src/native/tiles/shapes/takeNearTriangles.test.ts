/*
 * Cuts a wavy open surface of 40 by 40 points with `cutShape` twice, once whole and once reduced
 * by `takeNearTriangles` to the surroundings of the same range, and expects equal results.
 */
import { expect, test } from "vitest";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { createSurfaceShape } from "./createSurfaceShape.ts";
import { cutShape } from "./cutShape.ts";
import { identityMatrix } from "./Shape.ts";
import type { Surface } from "./Surface.ts";
import { takeNearTriangles } from "./takeNearTriangles.ts";

test("what is cut out of a surface is the same without the triangles that are far away", () => {
  const side = 40;
  const points = new Float64Array(3 * side ** 2);
  const triangles: number[] = [];
  for (let i = 0; i < side ** 2; i++) {
    const [x, y] = [i % side, Math.floor(i / side)];
    points.set([x, y, 3 * Math.sin(x) * Math.cos(y / 2)], 3 * i);
    if (x > 0 && y > 0) triangles.push(i - side - 1, i - side, i, i - side - 1, i, i - 1);
  }
  const shownEdges = Uint8Array.from(triangles, (point) => point % 2);
  // Squares come in rows of 39, so triangle 1700 lies in the row between y = 21 and y = 22. The
  // range spans y from 18 to 31.6, so triangles on both sides of this limit are taken and
  // `firstBareCorner` has to be counted anew.
  const firstBareCorner = 3 * 1700;
  const surface: Surface = {
    points,
    triangles: Uint32Array.from(triangles),
    isClosed: false,
    shownEdges,
    firstBareCorner,
  };
  const range = new Range3d(7.3, 18, -5, 15, 31.6, 1);
  const cutOut = (from: Surface) => {
    const shape = cutShape(
      createSurfaceShape(from, 40),
      identityMatrix,
      range,
      new Range3d(0, 0, -9, 99, 99, 9),
      [0, 0, 0],
    );
    // Normals may be numbered differently once triangles are missing, so each vertex gets its
    // normal itself in place of the index.
    const { normals, normalOfVertex } = shape;
    return {
      ...shape,
      normals: Array.from(normalOfVertex, (at) => normals.subarray(3 * at, 3 * at + 3)),
      normalOfVertex: [],
    };
  };
  const near = takeNearTriangles(surface, Range3d.toFloat64Array(range));
  expect(near.triangles.length).toBeLessThan(triangles.length / 3);
  expect(cutOut(near)).toEqual(cutOut(surface));
});
