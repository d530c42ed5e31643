/*
 * Times `triangulateLoops` against earcut on jagged outlines and on walls with rows of holes. The
 * inputs are built once, outside the timed functions, and both get the same points; earcut takes
 * the starts of the holes alone, `triangulateLoops` also that of the outline.
 */
import earcut from "earcut";
import { test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { triangulateLoops } from "./triangulateLoops.ts";

const random = seededRandom(1);

/** A wall seen at an angle, with rows of windows. */
function createWall(openingCount: number) {
  const rows = Math.max(1, Math.round(Math.sqrt(openingCount / 4)));
  // Rounding up fills the last row: 250 openings give 8 rows of 32, thus 256 holes.
  const columns = Math.ceil(openingCount / rows);
  const points = [0, 0, 2 * columns, 0, 2 * columns, 3 * rows, 0, 3 * rows];
  const holes: number[] = [];
  for (let i = 0; i < columns * rows; i++) {
    const x = 2 * (i % columns) + 0.5;
    const y = 3 * Math.floor(i / columns) + 1;
    holes.push(points.length / 2);
    points.push(x, y, x + 1, y, x + 1, y + 1.2, x, y + 1.2);
  }
  // Both coordinates come from the unturned `points`: (2, 0) becomes (2, 0.6), so the rows are no
  // longer level.
  const turned = points.map((value, i) => (i % 2 === 0 ? value - 0.3 * points[i + 1] : value + 0.3 * points[i - 1]));
  return { points: new Float64Array(turned), holes };
}

function createOutline(count: number) {
  const points = new Float64Array(2 * count);
  for (let i = 0; i < count; i++) {
    const angle = (2 * Math.PI * i) / count;
    // The angles keep growing around the centre, so no choice of radii makes the outline cross
    // itself.
    const radius = random.between(8, 10);
    points.set([radius * Math.cos(angle), radius * Math.sin(angle)], 2 * i);
  }
  return { points, holes: [] as number[] };
}

const inputs = {
  "an outline of 100 points": createOutline(100),
  "an outline of 10,000 points": createOutline(10_000),
  "a wall with 24 openings": createWall(24),
  "a wall with 250 openings": createWall(250),
};

for (const [name, { points, holes }] of Object.entries(inputs)) {
  test(`triangulate ${name}`, async ({ bench }) => {
    const starts = [0, ...holes];
    await bench("ours", () => {
      triangulateLoops(points, starts);
    }).run();
    await bench("peer: earcut", () => {
      earcut(points, holes);
    }).run();
  });
}
