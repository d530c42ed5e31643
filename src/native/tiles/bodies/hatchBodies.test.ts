/*
 * Checks that patterns fill areas but not their holes, by reading small geometry streams and
 * measuring what comes out. Hatching is judged by the total length of its lines, symbols by their
 * number and matrices, and an upright area by the coordinates of its pattern. The bodies are
 * expected in a fixed order: the area, its lines, then the tint.
 */
import { expect, test } from "vitest";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import type { AreaPatternProps } from "#common/symbology/AreaPattern.ts";
import { endOfPolyline } from "#common/tile/VxtlDocumentProps.ts";
import { ModelFonts } from "#native/fonts/ModelFonts.ts";
import { readGeometry } from "./readGeometry.ts";

/**
 * The first corner is repeated to close the loop. All corners lie at z = 5, so that a pattern left
 * at z = 0 would be noticed.
 */
const square = (low: number, high: number) => {
  const corners = [
    [low, low],
    [high, low],
    [high, high],
    [low, high],
    [low, low],
  ];
  return { loop: [{ lineString: corners.map(([x, y]) => [x, y, 5]) }] };
};

/** A square of 20 m with a hole of 10 m, which a pattern fills. */
function readHatched(pattern: AreaPatternProps) {
  const stream = [{ pattern }, { parityRegion: [square(0, 20), square(5, 15)] }] as unknown as GeometryStreamProps;
  return readGeometry(stream, new ModelFonts());
}

// The last number is the expected length: 400 - 100 = 300 of area, divided by the distance of the
// lines. Crossing lines give 300 / 0.1 + 300 / 0.2 = 4500, and dashes that cover half of each line
// give 3000 / 2 = 1500.
test.each<[string, AreaPatternProps, number]>([
  ["lines at an angle", { space1: 0.1, angle1: 30 }, 3000],
  ["crossing lines", { space1: 0.1, space2: 0.2 }, 4500],
  ["dashes as long as their gaps", { defLines: [{ offset: [0.35, 0.1], dashes: [0.25, -0.25] }] }, 1500],
  ["a larger pattern", { scale: 2, defLines: [{ angle: 45, offset: [-0.1, 0.1] }] }, 300 / (0.2 * Math.SQRT2)],
  ["a tint for lines that are too close to be seen", { space1: 0.001 }, 0],
])("fills an area with %s, but not its hole", (_, pattern, expected) => {
  const { bodies, unreadable } = readHatched(pattern);
  expect(unreadable).toEqual([]);
  const shape = bodies[1].getShape(0.01);
  let length = 0;
  if (shape && "lines" in shape) {
    const { points, lines } = shape;
    // Each line takes three entries: its start, its end and the end mark.
    for (let i = 0; i < lines.length; i += 3) {
      expect(lines[i + 2]).toBe(endOfPolyline);
      const [a, b] = [points.subarray(3 * lines[i], 3 * lines[i] + 3), points.subarray(3 * lines[i + 1])];
      length += Math.hypot(b[0] - a[0], b[1] - a[1]);
      expect([a[2], b[2]]).toEqual([5, 5]);
    }
  }
  // Lines that are evenly spaced have the length of the area divided by their distance.
  expect(Math.abs(length - expected)).toBeLessThanOrEqual(expected * 0.02);
  // The tint has a shape exactly when no lines are expected, so the two never show together here.
  expect(bodies[2].getShape(0.01) !== undefined, "tint").toBe(expected === 0);
});

test("repeats a symbol all over an area", () => {
  const { parts } = readHatched({ origin: [0.5, 0.5, 0], space1: 1, symbolId: "0x77", scale: 3 });
  // One symbol for each unit of the 300 that are filled. The scale enlarges the symbols, as
  // `matrix[0]` shows, but not their spacing.
  expect(parts).toHaveLength(300);
  expect(parts.every(({ part, matrix }) => part === "0x77" && matrix[0] === 3 && matrix[11] === 5)).toBe(true);
});

test("the pattern of an upright area lies in it, also in one of several pieces", () => {
  const wall = (x: number) => {
    const corners = [
      [x, 0],
      [x + 2, 0],
      [x + 2, 3],
      [x, 3],
      [x, 0],
    ];
    return { loop: [{ lineString: corners.map(([x, z]) => [x, 5, z]) }] };
  };
  const stream = [{ pattern: { space1: 1 } }, { unionRegion: [wall(0), wall(4)] }] as unknown as GeometryStreamProps;
  const shape = readGeometry(stream, new ModelFonts()).bodies[1].getShape(0.01);
  // Rounding removes the noise of the rotation, so that the sets below compare whole values.
  const points = Array.from(shape?.points ?? [], (value) => Math.round(value * 1e6) / 1e6);
  expect(new Set(points.filter((_, i) => i % 3 === 1))).toEqual(new Set([5]));
  // Several heights show that the lines spread over the wall instead of lying at one level.
  expect(new Set(points.filter((_, i) => i % 3 === 2)).size).toBeGreaterThan(1);
});
