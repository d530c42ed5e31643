/*
 * Builds Voronoi diagrams and checks them by geometry instead of stored output. The helpers pick
 * out the cells inside the boundary and measure whether each cell's corners are nearest to its own
 * point, which they reach through the face tags into the input graph. The tests cover scattered
 * points, points on a line and a closed chain of curves, and then the margin of the boundary box.
 */
import { describe, expect, test } from "vitest";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import type { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { Voronoi } from "./Voronoi.ts";
import { VoronoiBoundary } from "./VoronoiBoundary.ts";

function collectCells(voronoi: Voronoi | undefined): HalfEdge[] {
  // Gives one half-edge per cell, and an empty list without a diagram, so a missing one fails on
  // its count.
  return voronoi?.voronoiGraph.collectFaceLoops().filter((face) => !face.isMaskSet(HalfEdgeMask.EXTERIOR)) ?? [];
}

/** How much closer a corner of a cell is to another point than to its own; 0 for a true diagram. */
function findWorstCorner(voronoi: Voronoi, cells: HalfEdge[], points: readonly Point3d[]): number {
  let worst = 0;
  for (const cell of cells) {
    const own = voronoi.inputGraph.allHalfEdges[Number(cell.faceTag)];
    // Corners are enough: the region nearest to a point is convex, so it holds the whole cell once
    // it holds the corners.
    cell.announceEdgesInFace((corner) => {
      const nearest = Math.min(...points.map((point) => corner.distanceXY(point)));
      worst = Math.max(worst, corner.distanceXY(own) - nearest);
    });
  }
  return worst;
}

describe("Voronoi", () => {
  test("gives each point the cell that is closest to it", () => {
    const random = seededRandom(6);
    for (let n = 0; n < 20; n++) {
      const count = random.integer(3, 60);
      // Odd rounds use whole numbers, which makes repeated points and several points on one circle
      // likely.
      const coordinate = () => (n % 2 === 0 ? random.between(0, 10) : random.integer(0, 10));
      const points = Array.from({ length: count }, () => Point3d.create(coordinate(), coordinate()));
      const distinct = new Set(points.map(({ x, y }) => `${x} ${y}`)).size;
      const voronoi = Voronoi.createFromPoints(points);
      if (!voronoi) throw new Error("no diagram");
      const cells = collectCells(voronoi);
      expect(cells.length).toBe(distinct);
      // With the count above, this pairs cells and distinct points one to one.
      expect(new Set(cells.map((cell) => cell.faceTag)).size).toBe(distinct);
      expect(findWorstCorner(voronoi, cells, points)).toBeLessThan(1e-5);
    }
  });

  test("divides the plane in stripes for points on a line", () => {
    const voronoi = Voronoi.createFromPoints(pointsFromText("0,0 2,0 1,0"), undefined, Range2d.createXYXY(0, -1, 2, 1));
    const cells = collectCells(voronoi);
    expect(cells.map((cell) => cell.countEdgesAroundFace())).toEqual([4, 4, 4]);
    const edges = cells.flatMap((cell) => cell.collectAroundFace(({ x }) => x));
    // The bisector of 0 and 1 is at 0.5 and borders two cells, each with two corners on it: 2 × 2
    // = 4.
    expect(edges.filter((x) => x === 0.5).length).toBe(4);
    // Equal points share one map entry, and one point is too few for a diagram.
    expect(Voronoi.createFromPoints(pointsFromText("1,1 1,1"))).toBeUndefined();
  });

  test("gives each curve of a chain its part", () => {
    // Repeating the first corner closes the chain, so the last side also meets the first at a
    // joint.
    const corners = pointsFromText("0,0 8,0 8,8 0,8 0,0");
    const curves = corners.slice(1).map((corner, i) => LineSegment3d.create(corners[i], corner));
    const options = StrokeOptions.createForCurves();
    options.maxEdgeLength = 0.5;
    const voronoi = Voronoi.createFromCurveChain(curves, options);
    const parts = voronoi?.collectVoronoiSuperFaces() ?? [];
    expect(parts.map(({ curveIndex }) => curveIndex).sort()).toEqual([0, 1, 2, 3]);
    // The sides of a square meet on its diagonals.
    for (const { edges } of parts) {
      const inner = edges.filter(({ x, y }) => x > 0 && x < 8 && y > 0 && y < 8);
      expect(inner.length).toBeGreaterThan(0);
      // One term is zero on each diagonal: (3, 5) gives min(2, 0) = 0.
      for (const { x, y } of inner) expect(Math.min(Math.abs(x - y), Math.abs(x + y - 8))).toBeLessThan(0.3);
    }
  });
});

test("VoronoiBoundary leaves room around what is in it", () => {
  const { bbox } = new VoronoiBoundary(Range2d.createXYXY(0, 0, 10, 10));
  expect([bbox.xLow, bbox.yHigh]).toEqual([expect.closeTo(-0.4946), expect.closeTo(10.4946)]);
  expect(new VoronoiBoundary(Range2d.createXYXY(1, 1, 1, 1)).bbox.isSinglePoint).toBe(true);
});
