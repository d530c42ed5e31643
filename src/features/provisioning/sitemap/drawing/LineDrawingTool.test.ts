/*
 * Tests the drawing tool through its public methods, with a projection that takes degrees as
 * pixels, so distances can be read from the positions. The polygon tests cover closing, exact
 * corners, undo and refusal; one more covers rectangles. The table at the end calls
 * `hasCrossingEdges` directly.
 */
import { describe, expect, test } from "vitest";
import type { Position } from "#features/provisioning/geo/Coordinate.ts";
import { hasCrossingEdges } from "./hasCrossingEdges.ts";
import { LineDrawingTool, snapDistance } from "./LineDrawingTool.ts";

/** A degree is a pixel here. */
const createTool = () => new LineDrawingTool(([x, y]) => ({ x, y }));
/**
 * A square in order around its edge. Taken as a, c, b, d it crosses itself.
 */
const [a, b, c, d]: Position[] = [
  [0, 0],
  [100, 0],
  [100, 100],
  [0, 100],
];

describe("polygon", () => {
  test("closes at its first and its last corner, not before the third", () => {
    const tool = createTool();
    for (const corner of [a, b]) tool.addCorner(corner);
    // Two corners make a ring of three positions, a, b, a; closing needs four.
    expect(tool.IsPolygonTryingToComplete(a)).toBe(false);
    tool.addCorner(c);
    // Exactly 10 pixels from the first corner, and in the next line from the last one: the limit
    // itself still counts, 11 doesn't.
    expect(tool.IsPolygonTryingToComplete([0, -snapDistance])).toBe(true);
    expect(tool.IsPolygonTryingToComplete([100, 100 + snapDistance])).toBe(true);
    expect(tool.IsPolygonTryingToComplete([0, -snapDistance - 1])).toBe(false);
    expect(tool.getPreview(d)).toEqual([a, b, c, d, a]);
    // About 1.4 pixels from a, so the preview shows the closed ring, and the click below closes it
    // without adding a corner.
    expect(tool.getPreview([1, 1])).toEqual([a, b, c, a]);
    expect(tool.IsComplete()).toBe(false);
    tool.addCorner([1, 1]);
    expect([tool.IsComplete(), tool.GetCoordinates()]).toEqual([true, [a, b, c, a]]);
  });

  test("takes typed corners exactly, however near they look", () => {
    const tool = createTool();
    const corners: Position[] = [a, [3, 0], [3, 3]];
    // With the default distance, [3, 0] would pass for a double click on a, and [0, 2] would close
    // the ring. With 0, only a itself closes it.
    for (const corner of [...corners, [0, 2], a] satisfies Position[]) tool.addCorner(corner, 0);
    expect([tool.IsComplete(), tool.GetCoordinates()]).toEqual([true, [...corners, [0, 2], a]]);
  });

  test("undoes each step, back to nothing", () => {
    const tool = createTool();
    const states = [tool.GetCoordinates()];
    const raised: (readonly Position[])[] = [];
    tool.onDrawingChanged.addListener(() => raised.push(tool.GetCoordinates()));
    const steps = [
      ...[a, b, c, d].map((corner) => () => tool.addCorner(corner)),
      () => tool.completePolygon(),
      () => tool.moveCorner(0, [-5, -5]),
      () => tool.moveCorner(2, [150, 150]),
      () => tool.clear(),
    ];
    for (const step of steps) {
      step();
      states.push(tool.GetCoordinates());
    }
    // Entry 0 is the empty start, 1 to 4 are the corners and 5 is the completion, so 6 follows the
    // first move. Moving corner 0 has to change both ends of the ring.
    expect(states[6]).toEqual([[-5, -5], b, c, d, [-5, -5]]);
    // When the event is raised, the last change can be saved.
    expect(raised).toEqual(states.slice(1));
    const undone = [tool.GetCoordinates()];
    while (tool.canUndo) {
      tool.undo();
      undone.push(tool.GetCoordinates());
    }
    expect(undone).toEqual(states.toReversed());
  });

  test("refuses edges that cross", () => {
    const tool = createTool();
    for (const corner of [a, c, b]) tool.addCorner(corner);
    // The edge from b to d would cross the one from a to c at [50, 50].
    expect(tool.addCorner(d)).toBe(false);
    expect(tool.GetCoordinates()).toEqual([a, c, b, a]);
    tool.SetCoordinates([a, b, c, d]);
    // The edge from d to [150, 50] would cross the one from b to c. A refused move leaves no step
    // to undo.
    expect(tool.moveCorner(0, [150, 50])).toBe(false);
    expect([tool.IsComplete(), tool.canUndo, tool.GetCoordinates()]).toEqual([true, false, [a, b, c, d, a]]);
  });
});

test("a rectangle keeps the corner opposite to the moved one", () => {
  const tool = createTool();
  tool.setMode("Rectangle");
  tool.addCorner(a);
  expect(tool.IsComplete()).toBe(false);
  tool.addCorner(c);
  expect([tool.IsComplete(), tool.GetCoordinates()]).toEqual([true, [a, b, c, d, a]]);
  // Corner 1 moves, so corner (1 + 2) % 4 = 3, which is d, stays and becomes the first of the new
  // ring.
  tool.moveCorner(1, [200, -50]);
  expect(tool.GetCoordinates()).toEqual([d, [200, 100], [200, -50], [0, -50], d]);
  // Three steps: the first corner, the second and the move.
  for (let i = 0; i < 3; i++) tool.undo();
  expect(tool.GetCoordinates()).toEqual([]);
});

// Touching counts as crossing: [50, 0] lies halfway along the edge from a to b.
test.each<[string, readonly Position[], boolean]>([
  ["square", [a, b, c, d, a], false],
  ["triangle", [a, b, c, a], false],
  ["open line", [a, b, c], false],
  ["bow tie", [a, c, b, d, a], true],
  ["corner on an edge", [a, b, c, [50, 0], d, a], true],
  ["back on itself", [a, b, [50, 0]], true],
  ["back at the end", [a, b, c, [50, 0], a], true],
])("%s", (_, line, expected) => {
  expect(hasCrossingEdges(line)).toBe(expected);
});
