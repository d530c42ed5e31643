/*
 * Checks the geometry by reaching the same result in two ways or by comparing with numbers worked
 * out by hand. Turned points go through a matrix, a quaternion and the direct rotation, while
 * boxes, products and lines have fixed expectations.
 */
import { expect, test } from "vitest";
import { Bounds } from "./Bounds.ts";
import { Coordinate } from "./Coordinate.ts";
import { Line } from "./Line.ts";
import { TarsiTransform } from "./TarsiTransform.ts";

/**
 * Adding 0 turns -0 into 0, which toEqual would otherwise tell apart.
 */
const round = ({ x, y, z }: Coordinate) => [x, y, z].map((value) => Math.round(value * 1e9) / 1e9 + 0);

test("rotations agree with those of single points, and with a quaternion", () => {
  const rotations = [
    ["X", TarsiTransform.createRotationX, TarsiTransform.rotatePointX, [1, 0, 0]],
    ["Y", TarsiTransform.createRotationY, TarsiTransform.rotatePointY, [0, 1, 0]],
    ["Z", TarsiTransform.createRotationZ, TarsiTransform.rotatePointZ, [0, 0, 1]],
  ] as const;
  for (const [axis, create, rotate, [x, y, z]] of rotations) {
    // Covers both the quarter turns found in the exact tables and -270, which is computed, as well
    // as more than a full turn.
    for (const angle of [0, 30, 90, -90, 270, -270, 400]) {
      const point = new Coordinate(1, 2, 3);
      rotate(point, angle);
      // A quaternion holds half the angle, here in radians: 90° gives π/4.
      const half = (angle * Math.PI) / 360;
      const sin = Math.sin(half);
      const turns = [create(angle), TarsiTransform.fromQuaternion(Math.cos(half), x * sin, y * sin, z * sin)];
      for (const turn of turns) {
        const moved = turn.transformTo(new Coordinate(1, 2, 3), new Coordinate());
        expect(round(moved), `${angle}° about ${axis}`).toEqual(round(point));
      }
    }
  }
});

test("products apply the second transform first; boxes keep all corners", () => {
  const turn = TarsiTransform.createRotationZ(90);
  const move = TarsiTransform.fromElements(1, 0, 0, 5, 0, 1, 0, 6, 0, 0, 1, 7);
  const both = TarsiTransform.multiply2(move, turn);
  // The turn takes (1,0,0) to (0,1,0), then the move adds (5,6,7). The other order would give
  // (-6,6,7).
  expect(round(both.transformTo(new Coordinate(1, 0, 0), new Coordinate()))).toEqual([5, 7, 7]);
  const bounds = new Bounds();
  expect(both.transformBounds(bounds)).toBe(bounds);
  bounds.add(new Coordinate(0, 0, 0));
  bounds.add(new Coordinate(2, 1, 1));
  // x becomes 5 - y and y becomes 6 + x, so the low corner of the result mixes ends of the old
  // box.
  const moved = both.transformBounds(bounds);
  expect([round(moved.low), round(moved.high)]).toEqual([
    [4, 6, 7],
    [5, 8, 8],
  ]);
  // Each number equals its own position, so the element read shows which position it came from.
  const numbers = Array.from({ length: 16 }, (_, i) => i);
  expect(TarsiTransform.fromColumnMajor(numbers)?.getElement(0, 1)).toBe(4);
  expect(TarsiTransform.fromRowMajor(numbers)?.getElement(0, 1)).toBe(1);
});

test("lines meet where they are nearest to each other", () => {
  const line = new Line(new Coordinate(0, 0, 0), new Coordinate(4, 0, 0));
  expect(line.getIntersection(new Line(new Coordinate(1, -1, 5), new Coordinate(1, 3, 5)))).toBe(0.25);
  // 6 / 4 is past the end, and the position isn't clamped to 1.
  expect(line.getProjection(new Coordinate(6, 1, 1))).toBe(1.5);
  const parallel = new Line(new Coordinate(0, 1, 0), new Coordinate(1, 1, 0));
  expect(() => line.getIntersection(parallel)).toThrow(
    "Assert failed: Lines [(0,0,0) to (4,0,0)] and [(0,1,0) to (1,1,0)] are parallel when intersecting",
  );
});
