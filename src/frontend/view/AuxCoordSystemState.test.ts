/*
 * Checks which state class fromProps picks, and that origin and rotation survive being written to
 * JSON and read again.
 */
import { expect, test } from "vitest";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import {
  AuxCoordSystem2dState,
  AuxCoordSystem3dState,
  AuxCoordSystemSpatialState,
  AuxCoordSystemState,
} from "./AuxCoordSystemState.ts";

// The capitals in the first row show that case doesn't matter; the last row, a class of another
// schema, falls back to the spatial state.
test.each([
  ["FundoCore:AUXCOORDSYSTEM2D", AuxCoordSystem2dState],
  ["FundoCore:AuxCoordSystem3d", AuxCoordSystem3dState],
  ["FundoCore:AuxCoordSystemSpatial", AuxCoordSystemSpatialState],
  ["Roads:Chainage", AuxCoordSystemSpatialState],
])("a coordinate system of class %s keeps its place in its record", (classFullName, stateClass) => {
  const model = BlankConnection.create({ name: "test" });
  const props = { classFullName, model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  const system = AuxCoordSystemState.fromProps(props, model);
  expect(system.constructor).toBe(stateClass);
  expect(system.getRotation().isIdentity).toBe(true);
  // The 2d state keeps neither a height nor a tilt, so z is 0 and the turn is a pure yaw.
  system.setOrigin({ x: 1, y: 2, z: 0 });
  system.setRotation(YawPitchRollAngles.createDegrees(30, 0, 0).toMatrix3d());
  const again = AuxCoordSystemState.fromProps(JSON.parse(JSON.stringify(system)), model);
  expect(again.getOrigin()).toEqual(system.getOrigin());
  expect(again.getRotation().isAlmostEqual(system.getRotation())).toBe(true);
});
