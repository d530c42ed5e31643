/*
 * Checks seesModel with blank spatial views of a model that lies far from the origin, as
 * georeferenced ones do.
 */
import { expect, test } from "vitest";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { seesModel } from "./seesModel.ts";

// The second volume starts below the model's low corner and reaches 520,000, 5,010,000 and 20,000,
// so it encloses the extents without having a corner inside them.
test.each([
  ["a part of the model", [505_000, 5_000_000, 390], 100, true],
  ["all of it, from within a larger volume", [500_000, 4_990_000, 0], 20_000, true],
  ["the origin, kilometres away from the model", [0, 0, 0], 1, false],
  ["nothing, as it has no volume", [505_000, 5_000_000, 390], 0, false],
] as const)("a view of %s", (_, [x, y, z], size, expected) => {
  const projectExtents = { low: [504_000, 4_999_000, 370], high: [512_000, 5_001_000, 420] } as const;
  const model = BlankConnection.create({ name: "road", projectExtents });
  const view = SpatialViewState.createBlank(model, { x, y, z }, { x: size, y: size, z: size });
  expect(seesModel(view)).toBe(expected);
});
