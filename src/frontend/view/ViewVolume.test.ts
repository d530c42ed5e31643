/*
 * Checks how volumes turn into frustums and back, how volumes are fitted to points, and where the
 * standard views look. Fitted volumes aren't compared with expected numbers: each goes through
 * `computeFrustum` to a map into the view's unit cube, where the points must lie within the
 * margins. Results are read with `?.` or with fallbacks that miss the limits, so that an
 * `undefined` volume fails a check instead of slipping through.
 */
import { describe, expect, test } from "vitest";
import { Camera } from "#common/frustum/Camera.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { StandardView, StandardViewId } from "./StandardView.ts";
import { computeFrustum, computeVolume, fitBox, fitCamera, type ViewVolume } from "./ViewVolume.ts";

function randomPoint(random: SeededRandom, size: number): Point3d {
  return Point3d.create(random.between(-size, size), random.between(-size, size), random.between(-size, size));
}

function randomRotation(random: SeededRandom) {
  return YawPitchRollAngles.createDegrees(
    random.between(-180, 180),
    random.between(-90, 90),
    random.between(-180, 180),
  ).toMatrix3d();
}

test("volumes become frustums and come back", () => {
  const random = seededRandom(3);
  for (let i = 0; i < 200; i++) {
    const rotation = randomRotation(random);
    const origin = randomPoint(random, 1000);
    const extents = Vector3d.create(random.between(1, 50), random.between(1, 50), random.between(1, 50));
    let camera: Camera | undefined;
    if (i % 2 === 0) {
      // The eye stands 2 before the box, so the front is at distance 2 and the rear at `extents.z`
      // + 2. The focus must fall between them, since `computeVolume` would replace any other by
      // the middle. For a depth of 10 it is drawn from 2.1 to 11.9.
      const focusDist = random.between(2.1, extents.z + 1.9);
      const lens = Angle.createRadians(2 * Math.atan2(0.5 * extents.x, focusDist));
      const eye = rotation.multiplyPoint(origin);
      // The offsets run along the view's axes, so the origin is turned into the view before and
      // the eye back into the world after. At 0.4 of the height the eye is off centre, which makes
      // the pyramid lopsided.
      eye.addInPlace({ x: 0.5 * extents.x, y: 0.4 * extents.y, z: extents.z + 2 });
      rotation.multiplyTransposeVectorInPlace(eye);
      camera = new Camera({ lens: lens.toJSON(), focusDist, eye: eye.toJSON() });
    }
    const frustum = computeFrustum({ origin, extents, rotation, camera });
    const back = frustum && computeVolume(frustum, camera?.focusDist);
    expect(back?.origin.distance(origin)).toBeLessThan(1e-6);
    expect(back?.extents.distance(extents)).toBeLessThan(1e-6);
    expect(back?.rotation.isAlmostEqual(rotation)).toBe(true);
    expect(back?.camera === undefined).toBe(camera === undefined);
    if (camera) expect(back?.camera?.eye.distance(camera.eye)).toBeLessThan(1e-6);
  }
});

test("a volume that reaches behind its camera is seen as far as the camera", () => {
  const camera = new Camera({ lens: 45, focusDist: 1, eye: [0.5, 0.5, 1] });
  const volume = {
    origin: Point3d.createZero(),
    extents: Vector3d.create(1, 1, 5),
    rotation: Matrix3d.createIdentity(),
  };
  // The eye is at z = 1 but the box reaches to 5, so its depth is cut to 1 − 0 − 0.001 = 0.999.
  // The four rear corners come first.
  const corners = computeFrustum({ ...volume, camera })?.points;
  expect(corners?.map(({ z }) => z)).toEqual([0, 0, 0, 0, 0.999, 0.999, 0.999, 0.999]);
});

describe("fitting", () => {
  // Four different values, so that sides which were mixed up would show.
  const margin = { left: 0.1, top: 0.02, right: 0.05, bottom: 0.2 };

  test.each([
    [
      "a box",
      (points: Point3d[], rotation: ViewVolume["rotation"], aspect: number) => fitBox(points, rotation, aspect, margin),
    ],
    [
      "a camera",
      (points: Point3d[], rotation: ViewVolume["rotation"], aspect: number) =>
        fitCamera(points, rotation, aspect, margin, Angle.createDegrees(60)),
    ],
  ])("%s shows every point within the margins, and isn't larger than it must be", (_, fit) => {
    const random = seededRandom(5);
    for (let i = 0; i < 100; i++) {
      const size = 10 ** random.between(-1, 5);
      const points = Array.from({ length: 8 }, () => randomPoint(random, size));
      const aspect = random.between(0.3, 3);
      const volume = fit(points, randomRotation(random), aspect);
      const map = volume && computeFrustum(volume)?.toMap4d();
      expect((volume?.extents.x ?? 0) / (volume?.extents.y ?? 1)).toBeCloseTo(aspect, 6);
      const seen = points.map((point) => map?.transform0.multiplyPoint3dQuietNormalize(point) ?? Point3d.createZero());
      const [xs, ys, zs] = [seen.map(({ x }) => x), seen.map(({ y }) => y), seen.map(({ z }) => z)];
      expect(Math.min(...xs)).toBeGreaterThan(margin.left - 1e-6);
      expect(Math.max(...xs)).toBeLessThan(1 - margin.right + 1e-6);
      expect(Math.min(...ys)).toBeGreaterThan(margin.bottom - 1e-6);
      expect(Math.max(...ys)).toBeLessThan(1 - margin.top + 1e-6);
      expect(Math.min(...zs)).toBeGreaterThan(-1e-6);
      expect(Math.max(...zs)).toBeLessThan(1 + 1e-6);
      // For each direction, this is how much more than the free space the points take up. From x =
      // 0.1 to 0.95 gives 0, from 0.2 to 0.85 gives −0.2. The aspect usually leaves room in one
      // direction, so only the larger value has to reach 0.
      const touches = Math.max(
        margin.left - Math.min(...xs) + Math.max(...xs) - 1 + margin.right,
        margin.bottom - Math.min(...ys) + Math.max(...ys) - 1 + margin.top,
      );
      expect(touches).toBeGreaterThan(-1e-6);
    }
  });

  test("a single point and a line straight ahead can be seen", () => {
    const rotation = StandardView.getStandardRotation(StandardViewId.Top);
    // From the top neither has a width or height, so `fitBox` falls back on its smallest size:
    // 1e-6 for the point, 0.006 for the line of length 6. With none, `computeFrustum` would return
    // `undefined`.
    for (const points of [[Point3d.create(1, 2, 3)], [Point3d.create(1, 2, 3), Point3d.create(1, 2, 9)]])
      for (const volume of [
        fitBox(points, rotation, 2, margin),
        fitCamera(points, rotation, 2, margin, Angle.createDegrees(90)),
      ]) {
        const map = volume && computeFrustum(volume)?.toMap4d();
        const seen = map?.transform0.multiplyPoint3dQuietNormalize(points[0]);
        expect(seen?.x).toBeGreaterThan(0);
        expect(seen?.x).toBeLessThan(1);
      }
  });
});

test("standard views look where their names say, with the sky at the top", () => {
  for (const id of Object.values(StandardViewId)) {
    const rotation = StandardView.getStandardRotation(id);
    expect(rotation.isRigid()).toBe(true);
    // Seen from straight above or below, the view's upward axis is horizontal, so those two are
    // left out.
    if (id !== StandardViewId.Top && id !== StandardViewId.Bottom) expect(rotation.rowY().z).toBeGreaterThan(0.5);
  }
  const towardsEye = (id: StandardViewId) => StandardView.getStandardRotation(id).rowZ().toArray().map(Math.sign);
  expect(towardsEye(StandardViewId.Iso)).toEqual([-1, -1, 1]);
  expect(towardsEye(StandardViewId.RightIso)).toEqual([1, -1, 1]);
});
