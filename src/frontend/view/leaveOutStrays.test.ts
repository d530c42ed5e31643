/*
 * Checks when a view is fitted to the whole model and when only to its part within the project.
 */
import { expect, test } from "vitest";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { leaveOutStrays } from "./leaveOutStrays.ts";

const cube = (low: number, high: number) => new Range3d(low, low, low, high, high, high);

// In the second case the diagonal of about 17,320 exceeds 10,000, but not ten times the project's
// 3,464, so all is kept.
test.each([
  ["an element went astray", cube(0, 100), cube(10, 1e6), cube(10, 100)],
  ["the model has outgrown its extents", cube(0, 2000), cube(0, 10_000), cube(0, 10_000)],
  ["all of it lies elsewhere", cube(0, 100), cube(200, 1e6), cube(200, 1e6)],
  ["nobody has set the extents", cube(-50, 50), cube(10, 1e6), cube(10, 1e6)],
])("what to fit a view to where %s", (_, project, shown, expected) => {
  const model = BlankConnection.create({ name: "test", projectExtents: project.toJSON() });
  expect(leaveOutStrays(shown, model).toJSON()).toEqual(expected.toJSON());
});
