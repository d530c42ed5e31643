/*
 * Checks how a spatial view computes its volume, rotation, up direction, display transforms and
 * camera, using a blank connection instead of saved data. A view that looks at a box of 100 by 50
 * by 20 is made anew before each test, so tests may change it freely. Many tests compare a point
 * in the view's unit cube, or a frustum, before and after a change. The camera tests add a setup
 * step of their own, which runs after the shared one.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { Interpolation } from "#common/schedule/RenderScheduleProps.ts";
import { RenderScheduleScript } from "#common/schedule/RenderScheduleScript.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { SpatialViewState } from "./SpatialViewState.ts";
import { StandardView, StandardViewId } from "./StandardView.ts";
import { ViewState3d } from "./ViewState3d.ts";
import { ViewStatus } from "./ViewStatus.ts";

const extents = Range3d.create({ x: 0, y: 0, z: 0 }, { x: 100, y: 50, z: 20 });
let view: SpatialViewState;

beforeEach(() => {
  // The connection needs a place on the earth: without one, getUpVector returns the z axis before
  // it looks at the globe mode.
  const place = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14 });
  const ecefLocation = EcefLocation.createFromCartographicOrigin(place).toJSON();
  const model = BlankConnection.create({ name: "test", ecefLocation, projectExtents: extents.toJSON() });
  const rotation = StandardView.getStandardRotation(StandardViewId.Iso);
  view = SpatialViewState.createBlank(model, extents.low, extents.diagonal(), rotation);
  view.lookAtVolume(extents, 2);
});

describe("the size of a view", () => {
  // Height is clamped after width, so its status wins when both are out of range: 0.1 by 50 gives
  // MaxWindow. The aspect is applied after the clamp and only enlarges here: 50 by 50 becomes 10
  // by 10, then 20 by 10, wider than the limit of 10.
  test.each([
    ["within the limits", [5, 8], undefined, ViewStatus.Success, [5, 8]],
    ["too small", [0.1, 5], undefined, ViewStatus.MinWindow, [1, 5]],
    ["too narrow and too tall", [0.1, 50], undefined, ViewStatus.MaxWindow, [1, 10]],
    ["in a window twice as wide as high", [50, 50], 2, ViewStatus.MaxWindow, [20, 10]],
  ] as const)("%s", (_, [x, y], aspect, status, expected) => {
    view.extentLimits = { min: 1, max: 10 };
    const rotation = view.getRotation();
    const [delta, origin] = [Vector3d.create(x, y, 3), Point3d.create(1, 2, 3)];
    // Reads delta and origin at the time of the call, since adjustViewDelta changes both in place.
    const getCenter = () => origin.plus(rotation.multiplyTransposeVector(delta).scale(0.5));
    const center = getCenter();
    expect(view.adjustViewDelta(delta, origin, rotation, aspect)).toBe(status);
    expect([delta.x, delta.y]).toEqual(expected);
    expect(getCenter().distance(center)).toBeLessThan(1e-9);
  });

  test("follows the window, and its skew", () => {
    const before = view.savePose();
    // NaN fails the check for a positive aspect, and 2 is the form the view already has, so
    // neither call moves it.
    view.fixAspectRatio(Number.NaN);
    view.fixAspectRatio(2);
    expect(view.savePose().equal(before)).toBe(true);
    view.setAspectRatioSkew(3);
    // The skew multiplies the aspect of the window: 2 times 3 gives a view 6 times as wide as
    // high.
    view.fixAspectRatio(2);
    expect(view.getAspectRatio()).toBeCloseTo(6, 9);
    view.lookAtVolume(extents);
    expect(view.getAspectRatio()).toBeCloseTo(6, 9);
  });
});

test("a view that was saved without a depth shows what lies in its plane", () => {
  const center = view.getCenter();
  // The origin is a rear corner and z points towards the eye. Moving it by half the depth puts the
  // old centre into the plane that remains once the depth is 0. The centre can then come out at
  // 0.5 only if depth is added evenly on both sides.
  const toRear = view.getZVector().scale(0.5 * view.getExtents().z);
  view.setOrigin(view.getOrigin().plus(toRear));
  view.setExtents({ ...view.getExtents(), z: 0 });
  const seen = view.clone().computeWorldToNpc()?.transform0.multiplyPoint3dQuietNormalize(center);
  expect(seen?.distance({ x: 0.5, y: 0.5, z: 0.5 })).toBeLessThan(1e-6);
});

test("a view turns about a point, which stays where it is on the screen", () => {
  const point = Point3d.create(100, 0, 20);
  const see = () => view.computeWorldToNpc()?.transform0.multiplyPoint3dQuietNormalize(point);
  const before = see();
  // A scale of 0 along z has no inverse, so the call returns before it changes anything.
  view.setRotationAboutPoint(Matrix3d.createScale(1, 1, 0), point);
  expect(see()).toEqual(before);
  view.setRotationAboutPoint(StandardView.getStandardRotation(StandardViewId.Front), point);
  expect(view.getZVector().isAlmostEqual({ x: 0, y: -1, z: 0 })).toBe(true);
  expect(see()?.distance(before ?? Point3d.createZero())).toBeLessThan(1e-9);
});

test("a camera that rolls about its line of sight has its up turned along", () => {
  const seen = view.clone();
  // The camera looks along +y with z up. A quarter turn about y takes z to x, which becomes the
  // new up.
  seen.lookAt({ eyePoint: { x: 0, y: -50, z: 0 }, targetPoint: { x: 0, y: 0, z: 0 }, upVector: Vector3d.unitZ() });
  seen.rotateCameraWorld(Angle.createDegrees(90), Vector3d.unitY());
  expect(seen.getYVector().isAlmostEqual({ x: 1, y: 0, z: 0 })).toBe(true);
});

test("up is away from the earth only beside the project, on a globe", () => {
  // The second point lies far outside the project, so on a globe its up runs from the earth's
  // centre through the point and leans strongly to y.
  const [inside, far] = [extents.center, Point3d.create(0, 6e6, 0)];
  view.displayStyle.changeBackgroundMapProps({ globeMode: GlobeMode.Plane });
  expect(view.getUpVector(far).z).toBe(1);
  view.displayStyle.changeBackgroundMapProps({ globeMode: GlobeMode.Ellipsoid });
  expect(view.getUpVector(inside).z).toBe(1);
  expect(view.getUpVector(far).y).toBeGreaterThan(0.5);
});

test("what an animation moves is found where it is shown", () => {
  const moveBy = (x: number) => [{ time: 0, interpolation: Interpolation.Step, value: { transform: moveAlongX(x) } }];
  view.displayStyle.scheduleScript = RenderScheduleScript.fromJSON([
    {
      modelId: "0x5",
      transformTimeline: moveBy(100),
      elementTimelines: [{ batchId: 1, elementIds: ["0x6"], transformTimeline: moveBy(20) }],
    },
  ]);
  view.modelDisplayTransformProvider = {
    getModelDisplayTransform: (id) => (id === "0x5" ? Transform.createTranslationXYZ(3, 0, 0) : undefined),
  };
  const getShift = (modelId: string, elementId?: string) =>
    view.computeDisplayTransform({ modelId, elementId })?.multiplyXYZ(0, 0, 0).x;
  // The provider's shift of 3 adds to the script's: 3 + 100 + 20 for the listed element, 3 + 100
  // for another element or the whole model. A model that neither one moves gives undefined, not an
  // identity.
  expect([getShift("0x5", "0x6"), getShift("0x5", "0x7"), getShift("0x5"), getShift("0x8")]).toEqual([
    ...[123, 103, 103],
    undefined,
  ]);
});

test("a view shows the project until little of it is left", () => {
  const zoomOut = (width: number) => {
    // The square stays centred on the world's origin. The view counts as one of the project while
    // over 1% of its area is covered: about 20 km squared is 1.1% of 190 km squared, but 0.9% of
    // 210 km squared.
    view.setExtents({ x: width, y: width, z: 1e5 });
    view.setOrigin({ x: -width / 2, y: -width / 2, z: -5e4 });
    return view.getIsViewingProject();
  };
  view.setRotation(Matrix3d.createIdentity());
  // With 10 km around it, the project is 20 km wide.
  expect([zoomOut(1e3), zoomOut(1.9e5), zoomOut(2.1e5)]).toEqual([true, true, false]);
});

describe("with a camera", () => {
  beforeEach(() => {
    expect(view.turnCameraOn(Angle.createDegrees(60))).toBe(ViewStatus.Success);
  });

  test("another focus changes nothing that is seen", () => {
    const before = view.calculateFrustum();
    expect(view.changeFocusDistance(0.001)).toBe(ViewStatus.InvalidTargetPoint);
    expect(view.changeFocusDistance(view.getFocusDistance() * 1.1)).toBe(ViewStatus.Success);
    for (const [i, corner] of (view.calculateFrustum()?.points ?? []).entries())
      expect(corner.distance(before?.points[i] ?? Point3d.createZero())).toBeLessThan(1e-6);
    const { focusDist } = view.camera;
    view.verifyFocusPlane();
    expect(view.camera.focusDist).toBe(focusDist);
    // Puts the focus far behind the rear plane, so that verifyFocusPlane has to bring it back in
    // front of that plane.
    view.changeFocusDistance(view.getBackDistance() * 5);
    view.verifyFocusPlane();
    expect(view.camera.focusDist).toBeLessThan(view.getBackDistance());
    expect(view.calculateFrustum()?.getEyePoint()?.distance(view.getEyePoint())).toBeLessThan(1e-6);
  });

  test("one that was saved without a focus gets one", () => {
    view.setExtents({ x: 10, y: 4, z: 2 });
    view.setRotation(Matrix3d.createIdentity());
    view.setOrigin({ x: 1, y: 1, z: 1 });
    view.camera.lens.setDegrees(90);
    view.camera.focusDist = 0;
    view.validateCamera();
    // Half the width of 10 over the tangent of 45 degrees gives a focus distance of 5. The eye is
    // above the middle of the view, at 1 + 5 and 1 + 2, and 5 in front of the middle depth: 2 + 5
    // = 7.
    expect([view.camera.focusDist, ...view.camera.eye.toArray()]).toEqual(
      [5, 6, 3, 7].map((n) => expect.closeTo(n, 9)),
    );
  });

  test("the earth comes into view with the height of the eye", () => {
    const quarter = 6_378_137 / 4;
    const lookFrom = (height: number) => {
      const [eyePoint, targetPoint] = [Point3d.create(0, 0, height), Point3d.createZero()];
      view.lookAt({ eyePoint, targetPoint, upVector: Vector3d.unitY() });
      return view.globalViewTransition();
    };
    // Two thirds is halfway between one third and one, hence 0.5.
    expect([0.33, 0.666_665, 1.01].map((part) => lookFrom(part * quarter))).toEqual([0, expect.closeTo(0.5, 4), 1]);
  });
});

test.each([
  ["straight down", [0, 0, 1], 1e8],
  ["askew", [0.5, 0.5, 0.7], 2e5],
])("the greatest depth of a view %s", (_, [x, y, z], ratio) => {
  // The largest size, 3, is what the ratio multiplies.
  expect(ViewState3d.calculateMaxDepth({ x: 3, y: 2, z: 1 }, { x, y, z })).toBe(3 * ratio);
});

/**
 * Rows of a transform, with the shift in the last column. The constant may stand below the tests
 * because they call it when they run, after the module has been evaluated.
 */
const moveAlongX = (x: number) => [
  [1, 0, 0, x],
  [0, 1, 0, 0],
  [0, 0, 1, 0],
];
