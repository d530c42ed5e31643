/*
 * Checks when lines are thinned and which of them stay, with a field of parallel lines, one that
 * crosses it and one of another look.
 */
import { expect, test } from "vitest";
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { identityMatrix } from "#native/tiles/shapes/Shape.ts";
import type { Symbology } from "./TileBuilder.ts";
import { thinLines } from "./thinLines.ts";

const createLook = (color: number): Symbology => ({
  color,
  width: 1,
  linePixels: 0,
  priority: 0,
  fillFlags: 0,
  subCategory: "0x1",
});
const createLine = (name: string, symbology: Symbology, ...points: number[]) => ({
  name,
  symbology,
  matrix: identityMatrix,
  shape: { points: Float64Array.from(points), lines: Uint32Array.of(0, 1, endOfPolyline), isPoints: false },
});

test("of lines that would cover all from far away, some are left out that run beside others like them", () => {
  // Lines are compared per symbology object, so sections and axis have to share this one.
  const survey = createLook(1);
  const sections = Array.from({ length: 100 }, (_, i) => createLine("section", survey, i, 0, 0, i, 100, 0));
  const axis = createLine("axis", survey, 0, 50, 0, 100, 50, 0);
  const pipe = createLine("pipe", createLook(2), 40, 0, 0, 40, 100, 0);
  const lines = [...sections, axis, pipe];
  const range = new Range3d(0, 0, 0, 100, 100, 1);
  // They cover 10,200 m × 1 m of 10,000 m², about 1.02, so the spacing is 10 pixels: ten sections
  // share each row of cells, and the first stays.
  const seen = thinLines(lines, range, 1)?.map(({ name }) => name) ?? [];
  // The axis has another direction in its cells, the pipe a field of its own.
  expect(seen.slice(-2)).toEqual(["axis", "pipe"]);
  expect(seen.length - 2, "every tenth").toBe(10);
  // The cover is now 0.051, below the limit of 0.1.
  expect(thinLines(lines, range, 0.05), "seen from near").toBeUndefined();
  expect(thinLines([sections[0], sections[1], axis], range, 1), "single ones").toBeUndefined();
});
