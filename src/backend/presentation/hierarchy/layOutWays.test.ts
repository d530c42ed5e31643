/*
 * Checks that layOutWays stays small when ways multiply: it builds a layered graph in memory, lays
 * it out and collects the places that remain.
 */
import { expect, test } from "vitest";
import { rootPlace } from "./findAncestors.ts";
import type { NumberedSpecification } from "./findSpecifications.ts";
import { layOutWays, type WayNode } from "./layOutWays.ts";

test("of a million ways some thousand are kept, with at least one to each hit", () => {
  const specification: NumberedSpecification = {
    number: 0,
    parent: undefined,
    specification: { specType: "FixedNode", nodeId: "", label: "" },
  };
  // Each place leads to all ten of the next level, which makes 10 to the power of 6 ways. The
  // level in the name keeps places apart.
  const levels = Array.from({ length: 6 }, (_, level) => Array.from({ length: 10 }, (__, i) => `${level} ${i}`));
  const connect = (place: string, below: readonly string[]) => [place, new Map([[specification, [below]]])] as const;
  const children = new Map([
    connect(rootPlace, levels[0]),
    ...levels.slice(1).flatMap((below, level) => levels[level].map((place) => connect(place, below))),
  ]);
  const hits = new Set(levels[5]);
  const found: string[] = [];
  const collect = ({ place, below }: WayNode) => {
    found.push(place);
    for (const nodes of below.values()) nodes.forEach(collect);
  };
  collect(layOutWays({ hits, instances: new Map(), children }));
  expect(hits.difference(new Set(found))).toEqual(new Set());
  // The bound is above the limit of 5000 because places not seen before are still added after it.
  expect(found.length).toBeLessThan(6000);
});
