/*
 * Checks `triangulateLoops` on random regions whose area is known beforehand, and on small inputs
 * whose triangle count is known. The random tests build loops on a grid or around a centre and
 * hand them to `findFault`, which triangulates them and returns a text that must be empty. Grid
 * loops go through twice, first with whole coordinates and then as `place` has moved them. One
 * seeded generator serves a whole test, so an added or removed draw changes the cases after it.
 */
import { describe, expect, test } from "vitest";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { triangulateLoops } from "./triangulateLoops.ts";

type Loops = number[][][];

/** What is wrong with the triangles of some loops around an area; the empty text if nothing is. */
function findFault(loops: Loops, expectedArea: number): string {
  const points = loops.flat();
  // Starts count points, not coordinates: loops of 4 and 3 points give 0 and 4.
  const starts = loops.map((_, i) => loops.slice(0, i).reduce((sum, loop) => sum + loop.length, 0));
  const triangles = triangulateLoops(points.flat(), starts);
  if (!triangles) return "no triangles";
  let area = 0;
  const openEdges = new Map<string, number>();
  for (let i = 0; i < triangles.length; i += 3) {
    const corners = triangles.subarray(i, i + 3);
    // `Array.from` is needed because `map` on a typed array would turn the points into numbers.
    const [a, b, c] = Array.from(corners, (corner) => points[corner]);
    const part = 0.5 * ((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]));
    // Flat triangles pass, as they may have to fill the gap without area between loops that touch
    // along a line.
    if (part < -1e-9 * expectedArea) return `clockwise triangle ${corners}`;
    area += part;
    corners.forEach((start, k) => {
      const end = corners[(k + 1) % 3];
      const key = start < end ? `${start} ${end}` : `${end} ${start}`;
      // A side used once in each direction sums to zero, while one on the boundary keeps 1 or -1.
      // Points at the same place still differ by index, so each loop must leave as many open sides
      // as it has points, whichever way it runs.
      openEdges.set(key, (openEdges.get(key) ?? 0) + (start < end ? 1 : -1));
    });
  }
  // Counterclockwise triangles whose boundary is that of the region can't overlap.
  const openCount = Array.from(openEdges.values()).filter((uses) => uses !== 0).length;
  if (openCount !== points.length) return `${openCount} edges on the boundary instead of ${points.length}`;
  // If no cell is taken, both areas are 0, so equality has to pass.
  return Math.abs(area - expectedArea) <= 1e-9 * expectedArea ? "" : `area ${area} instead of ${expectedArea}`;
}

/** Walks around all cells of a grid that are taken, left or right at the corners where two of them touch. */
function traceCells(isTaken: (i: number, j: number) => boolean, width: number, height: number, turn: number): Loops {
  const ends = new Map<string, number[][]>();
  const addEdge = (start: number[], end: number[]) => {
    ends.set(`${start}`, [...(ends.get(`${start}`) ?? []), end]);
  };
  for (let i = 0; i < width; i++) {
    for (let j = 0; j < height; j++) {
      if (!isTaken(i, j)) continue;
      // Sides run counterclockwise around their cell, and those between two taken cells are left
      // out, so holes come out clockwise.
      if (!isTaken(i, j - 1)) addEdge([i, j], [i + 1, j]);
      if (!isTaken(i + 1, j)) addEdge([i + 1, j], [i + 1, j + 1]);
      if (!isTaken(i, j + 1)) addEdge([i + 1, j + 1], [i, j + 1]);
      if (!isTaken(i - 1, j)) addEdge([i, j + 1], [i, j]);
    }
  }
  const loops: Loops = [];
  for (const [key, starts] of ends) {
    while (starts.length > 0) {
      const loop: number[][] = [];
      let point = key.split(",").map(Number);
      do {
        const choices = ends.get(`${point}`) ?? [];
        const [x, y] = loop.at(-1) ?? point;
        // With cells (0, 0) and (1, 1) taken, the walk comes up from (1, 0) to (1, 1) and can go
        // to (0, 1) or (2, 1). A `turn` of 1 goes left to (0, 1) and stays with its cell; -1 goes
        // right to (2, 1) and joins both cells in one loop. At the start of a loop the product is
        // 0, so the first choice is taken.
        const isFirst = ([x1, y1]: number[]) =>
          ((point[0] - x) * (y1 - point[1]) - (point[1] - y) * (x1 - point[0])) * turn >= 0;
        // This removes the side from the same array that the outer `while` watches, so no side is
        // walked twice.
        const next = choices.splice(choices.length > 1 && !isFirst(choices[0]) ? 1 : 0, 1)[0];
        loop.push(point);
        point = next;
      } while (`${point}` !== key);
      loops.push(loop);
    }
  }
  return loops;
}

/** Turns, scales and moves loops, and reverses some, which rounds all coordinates. */
function place(loops: Loops, random: SeededRandom, size: number): Loops {
  // A quarter turn leaves rows that are level except for rounding.
  const angle = random.next() < 0.3 ? 0.5 * Math.PI * random.integer(0, 3) : random.between(0, 2 * Math.PI);
  // Lengths grow by `size` and areas by its square, which is why callers that pass 10 expect 100
  // times the area.
  const [x0, y0, u, v] = [random.signed(1, 1e6), random.signed(1, 1e6), size * Math.cos(angle), size * Math.sin(angle)];
  return loops.map((loop) => {
    const placed = loop.map(([x, y]) => [x0 + u * x - v * y, y0 + v * x + u * y]);
    return random.next() < 0.5 ? placed : placed.reverse();
  });
}

describe("triangulateLoops", () => {
  test("triangulates cells that touch at corners and along lines, exact and rounded", () => {
    const random = seededRandom(7);
    for (let n = 0; n < 600; n++) {
      const [width, height, share] = [random.integer(1, 9), random.integer(1, 9), random.next()];
      const taken = Array.from({ length: width * height }, () => random.next() < share);
      // `traceCells` also asks for neighbours outside the grid. Without the limits, (1, -1) at
      // height 3 would read index 2, which is cell (0, 2).
      const isTaken = (i: number, j: number) => i >= 0 && i < width && j >= 0 && j < height && taken[i * height + j];
      const area = taken.filter(Boolean).length;
      const loops = traceCells(isTaken, width, height, n % 2 === 0 ? 1 : -1);
      expect(findFault(loops, area), JSON.stringify(loops)).toBe("");
      expect(findFault(place(loops, random, 10), 100 * area), JSON.stringify(loops)).toBe("");
    }
  });

  test("cuts out holes that share edges with each other and with the outside, exact and rounded", () => {
    const random = seededRandom(8);
    for (let n = 0; n < 600; n++) {
      const [width, height] = [random.integer(2, 6), random.integer(2, 6)];
      const loops: Loops = [[[0, 0], [width, 0], [width, height], [0, height]]]; // biome-ignore format: one line
      for (let i = 0; i < width; i++) {
        for (let j = 0; j < height; j++) {
          // Cell (0, 0) is never cut out, so some area remains.
          if (random.next() < 0.6 || i + j === 0) continue;
          loops.push([[i, j], [i + 1, j], [i + 1, j + 1], [i, j + 1]]); // biome-ignore format: one line
        }
      }
      // Every loop but the first is a hole of area 1: 6 by 4 with 5 holes leaves 24 - 6 + 1 = 19.
      const area = width * height - loops.length + 1;
      expect(findFault(loops, area), JSON.stringify(loops)).toBe("");
      expect(findFault(place(loops, random, 10), 100 * area), JSON.stringify(loops)).toBe("");
    }
  });

  test("triangulates jagged outlines of any length", () => {
    const random = seededRandom(9);
    for (let n = 0; n < 60; n++) {
      const count = random.integer(3, 2000);
      // At least three even steps of angle keep the points in order around the centre, so the
      // outline can't cross itself.
      const radii = Array.from({ length: count }, () => random.between(1, 10));
      const angle = (2 * Math.PI) / count;
      const loop = radii.map((radius, i) => [radius * Math.cos(i * angle), radius * Math.sin(i * angle)]);
      // The triangles between neighbours and the centre; of three points, the centre may be outside.
      const area = radii.reduce((sum, radius, i) => sum + radius * radii[(i + 1) % count], 0) * 0.5 * Math.sin(angle);
      expect(findFault([loop], area), `${count} points`).toBe("");
    }
  });

  // The columns are name, coordinates, loop starts and number of triangles, where "none" stands
  // for `undefined`. No points must give an empty result instead.
  test.each([
    ["no points", [], [0], 0],
    ["repeated points", [0, 0, 0, 0, 4, 0, 4, 0, 4, 4, 0, 4, 0, 0], [0], 2],
    ["a quad with a reflex corner", [0, 0, 4, 0, 1, 1, 0, 4], [0], 2],
    ["a coordinate that is no number", [0, 0, 4, 0, 4, 4, Number.NaN, 4, 1, 1, 2, 1, 2, 2, 1, 2], [0, 4], "none"],
    ["a bow tie", [0, 0, 4, 4, 4, 0, 0, 4], [0], "none"],
    ["a triangle at a side of the outline", [1, 0, 4, 2, 4, 3, 0, 5, 4, 2, 4.2, 2.2, 4, 3], [0, 4], 3],
    [
      "a sliver between the outline and a corner",
      [5, 8, 0, 4, 2, 4.5, 4, 7, 4.2, 6.8, 4, 7, 2, 4.5, 2.1, 4.5, 3.9, 6.5],
      [0, 5],
      5,
    ],
    ["an outline that overlaps itself", [6, 0, 1, 5, 0, 0, 2, 4, 1, 4], [0], "none"],
    ["a hole across the outline", [0, 0, 4, 0, 4, 4, 0, 4, 2, 2, 6, 2, 6, 3, 2, 3], [0, 4], "none"],
  ])("%s", (_, coordinates, starts, expected) => {
    const triangles = triangulateLoops(coordinates, starts);
    if (expected === "none") expect(triangles).toBeUndefined();
    else expect(triangles?.length).toBe(3 * Number(expected));
  });
});
