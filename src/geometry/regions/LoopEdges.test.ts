/*
 * Checks that a contact which only arcs reveal is found among 100 separate holes.
 */
import { expect, test } from "vitest";
import { LoopEdges } from "./LoopEdges.ts";

test("a lug that begins on the rim of one hole among many meets it", () => {
  const edges = new LoopEdges();
  const radius = 0.3;
  for (let i = 0; i < 100; i++) {
    edges.arcAlong([i % 10, Math.floor(i / 10)], [radius, 0], [0, radius], 0, 2 * Math.PI);
    edges.closeLoop();
  }
  // Centers 1 apart with radius 0.3 leave gaps of 0.4.
  expect(edges.doAnyMeet(1e-6)).toBe(false);
  // Shorter than the chords of the hole, and outside of them.
  const [start, end] = [0.1, 0.2];
  // It spans 0.1 radians, so a single chord stands for it.
  edges.arcAlong([4, 7], [radius, 0], [0, radius], start, end);
  for (const angle of [end, start]) edges.lineTo(4 + 0.4 * Math.cos(angle), 7 + 0.4 * Math.sin(angle));
  edges.closeLoop();
  expect(edges.doAnyMeet(1e-6)).toBe(true);
});
