/*
 * Takes one store through a series of edits and compares which members have errors after each.
 */
import { expect, test } from "vitest";
import { createVarnixStore } from "./createVarnixStore.ts";

const extent = { west: 8, south: 47, east: 8.1, north: 47.1 };
const toRange = (south: number, north: number) => ({ low: { x: 8, y: south }, high: { x: 8.1, y: north } });

test("says what is wrong from the first edit on, each time for the whole form", () => {
  const store = createVarnixStore();
  const errors = () => Object.keys(store.getState().errors ?? {});
  expect(store.getState().errors).toBeUndefined();
  // The latitudes span 130 degrees, over the limit of 0.9. The name was never set, yet it is
  // reported too.
  store.getState().setRange(toRange(-60, 70), extent);
  expect(errors()).toEqual(["name", "range"]);
  store.getState().setName(" Annexe ");
  store.getState().setDescription("x".repeat(256));
  expect(errors()).toEqual(["description", "range"]);
  // Spaces at the end are trimmed before counting, so 255 characters remain and pass.
  store.getState().setDescription(`${"x".repeat(255)}  `);
  store.getState().setRange(toRange(47, 47.1), extent);
  expect(store.getState().errors).toBeUndefined();
  store.getState().setName("  ");
  expect(errors()).toEqual(["name"]);
  store.getState().reset();
  expect(store.getState()).toMatchObject({ status: "UNSAVED" });
  // `toMatchObject` overlooks extra members, so what reset must drop is checked by itself.
  expect([store.getState().name, store.getState().errors]).toEqual([undefined, undefined]);
});
