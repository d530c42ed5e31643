/*
 * Checks the rotations behind the cube: where arrows and cells lead, how directions snap to the
 * cube, and how a turn is interpolated or flattened to a plan. Rotations go from the world to the
 * view, so their rows are the screen's right, its up and the direction towards the eye. A turn
 * multiplied from the left is therefore about the axes of the screen.
 */
import { describe, expect, test } from "vitest";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import {
  faceRotations,
  getArrowRotationAndFace,
  getCellRotation,
  getFace,
  interpolateRotations,
  lookFrom,
  snapVectorToCubeFeatures,
  snapWorldToViewMatrixToCubeFeatures,
  toPlanRotation,
} from "./cubeRotations.ts";
import { Face } from "./Face.ts";
import { Pointer } from "./Pointer.ts";

const { getStandardRotation } = StandardView;
const front = getStandardRotation(StandardViewId.Front);
const turn = (degrees: number, axis: Vector3d) =>
  Matrix3d.createRotationAroundVector(axis, Angle.createDegrees(degrees)) ?? Matrix3d.createIdentity();

test.each([
  [Pointer.Up, StandardViewId.Top],
  [Pointer.Down, StandardViewId.Bottom],
  [Pointer.Left, StandardViewId.Left],
  [Pointer.Right, StandardViewId.Right],
])("arrow %i leads from the front exactly to standard view %i", (arrow, id) => {
  // A millionth of a degree is about 1.7e-8 radians, within the 1e-6 that the arrows snap by, so
  // the small error has to vanish from the result.
  const almostFront = turn(1e-6, Vector3d.create(1, 2, 3)).multiplyMatrixMatrix(front);
  const target = getArrowRotationAndFace(arrow, almostFront);
  expect(target?.newRotation.isAlmostEqual(getStandardRotation(id), 1e-5)).toBe(true);
  // Compared without a tolerance, since snapping sets the small parts to exactly 0. `Math.abs`
  // also turns -0 into 0, which `toEqual` tells apart.
  expect(Array.from(target?.newRotation.rowZ().toArray() ?? [], Math.abs).toSorted()).toEqual([0, 0, 1]);
  expect(target?.face).toBe(getFace(getStandardRotation(id)));
});

// Parts within 0.05 of zero become 0, and parts of nearly equal size take the size of the earlier
// one but keep their sign: at the edge, y goes from 0.71 to 0.7, the size of x.
test.each<[name: string, from: XYAndZ, to: XYAndZ]>([
  ["a side", { x: 0.01, y: -0.99, z: -0.02 }, { x: 0, y: -0.99, z: 0 }],
  ["an edge", { x: -0.7, y: 0.71, z: 0.01 }, { x: -0.7, y: 0.7, z: 0 }],
  ["a corner", { x: 0.57, y: -0.58, z: -0.59 }, { x: 0.57, y: -0.57, z: -0.57 }],
  ["nowhere", { x: 0.3, y: -0.5, z: 0.8 }, { x: 0.3, y: -0.5, z: 0.8 }],
])("a direction near %s snaps to it", (_, from, to) => {
  expect(snapVectorToCubeFeatures(from, 0.05)).toMatchObject(to);
});

test("with a level horizon, nothing but the direction stays", () => {
  // Rolls the picture by 20 degrees about the line of sight, so the direction towards the eye is
  // still that of the front.
  const tilted = turn(20, Vector3d.unitZ()).multiplyMatrixMatrix(front);
  expect(snapWorldToViewMatrixToCubeFeatures(tilted, 0.01)?.isAlmostEqual(tilted)).toBe(true);
  expect(snapWorldToViewMatrixToCubeFeatures(tilted, 0.01, undefined, true)?.isAlmostEqual(front)).toBe(true);
});

describe("a click on the middle of the top", () => {
  test.each([
    ["from a side the plain view", { x: 0, y: 1, z: 0 }, 0],
    ["from the corner in front nothing is turned", { x: -1, y: -1, z: 1 }, 0],
    ["from a corner at the back it is upside down", { x: -1, y: 2, z: 1 }, 180],
    ["from high above at the right it lies", { x: 3, y: -1, z: 3 }, -90],
  ])("%s", (_, from, degrees) => {
    // Seen from the top, the plain view is the identity, so only the added quarter turns remain.
    // From (-1, 2, 1) the world's x axis points to about 168 degrees on the screen, which rounds
    // to two quarters, or 180.
    const top = getCellRotation({ x: 0, y: 0, z: 1 }, lookFrom(from));
    expect(top.isAlmostEqual(turn(degrees, Vector3d.unitZ()))).toBe(true);
  });

  test("but the horizon stays level at its edges", () => {
    const edge = getCellRotation({ x: 0, y: -1, z: 1 }, lookFrom({ x: -1, y: 2, z: 1 }));
    expect(edge.rowX().z).toBeCloseTo(0);
    expect(edge.rowY().z).toBeGreaterThan(0);
  });
});

test("the way between two rotations is short and even, and all are level in views from above", () => {
  // The short way leads over 180 degrees and is 20 long, so a quarter of it ends at 175.
  const [start, end] = [turn(170, Vector3d.unitZ()), turn(-170, Vector3d.unitZ())];
  expect(interpolateRotations(start, end, 0.25).isAlmostEqual(turn(175, Vector3d.unitZ()))).toBe(true);
  expect(interpolateRotations(start, end, 1)).toBe(end);
  expect(toPlanRotation(turn(50, Vector3d.unitZ())).isAlmostEqual(turn(50, Vector3d.unitZ()))).toBe(true);
  for (const rotation of faceRotations.values()) expect(getFace(toPlanRotation(rotation))).toBe(Face.Top);
});
