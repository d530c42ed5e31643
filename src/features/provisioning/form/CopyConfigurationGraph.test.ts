/*
 * Checks which parts are left out when people choose, and in which order parts are copied and
 * shown. All cases share one small graph, which works because set returns a new graph.
 */
import { expect, test } from "vitest";
import type { CopyConfiguration } from "#clients/provisioning/provisioningRecords.ts";
import { CopyConfigurationGraph } from "./CopyConfigurationGraph.ts";

/**
 * Ids are single letters, so a string such as "bc" spreads into two dependencies. Each part is its
 * own service and so forms its own group.
 */
const part = (id: string, dependencies = "", required = false): CopyConfiguration => ({
  id,
  name: id,
  service: id,
  required,
  dependencies: [...dependencies],
});
/** A always comes and needs B; D needs C, which needs B; E and F need each other. */
const parts = [part("d", "c"), part("a", "b", true), part("c", "b"), part("b"), part("e", "f"), part("f", "e")];
const graph = new CopyConfigurationGraph(parts);

test.each([
  ["what needs a part goes with it", graph.set("c", false), "dc"],
  ["required parts stay, and what they need", graph.set("a", false).set("b", false), ""],
  ["a chosen part brings what it needs", graph.set("c", false).set("d", true), ""],
  ["a chosen part doesn't bring what needs it", graph.set("c", false).set("c", true), "d"],
  ["a circle goes as a whole", graph.set("f", false), "ef"],
])("%s", (_, { disabledIds }, expected) => {
  expect(disabledIds.join("")).toBe(expected);
});

test("needed parts are copied first, and required ones are shown first", () => {
  // Visiting d first pulls in b and c. In the circle, e leads to f, which finds e already visited
  // and so comes first.
  expect(graph.getSorted().map(({ id }) => id)).toEqual(["b", "c", "d", "a", "f", "e"]);
  const hidden = new CopyConfigurationGraph(parts, [], ["e"]);
  // b counts as required because a needs it, so both move ahead while the rest keep their order.
  expect(hidden.getGroupedAndSorted().map(({ key }) => key)).toEqual(["b", "a", "c", "d", "f"]);
  expect([hidden.isEnabled("e"), hidden.isEnabled("b"), hidden.isEnabled("x")]).toEqual([false, true, false]);
});
