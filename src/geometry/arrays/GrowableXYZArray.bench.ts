/*
 * Times the packed point array against gl-matrix or a plain loop on a million points. The inputs
 * are built once, at the top, and shared: transforming and rotating overwrite points and
 * peerPoints in place, so a test that runs later starts from moved points, while coordinates stays
 * as it was generated. Matrices, point objects and target arrays are made before the timed
 * callbacks, which keeps their cost out of the figures.
 */
import { mat3, mat4, vec3 } from "gl-matrix";
import { test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { GrowableXYZArray } from "./GrowableXYZArray.ts";

const count = 1_000_000;
const random = seededRandom(1);
const coordinates = Float64Array.from({ length: 3 * count }, () => random.between(-1e3, 1e3));
/**
 * The numbers are copied into a buffer of the array's own, so moving these points leaves
 * coordinates alone.
 */
const points = GrowableXYZArray.create(coordinates);
// Single precision is the peer's own layout.
const peerPoints = Float32Array.from(coordinates);

const rotation = Matrix3d.createRigidHeadsUp(Point3d.create(1, 2, 3));
const [xx, xy, xz, yx, yy, yz, zx, zy, zz] = rotation.coffs;

test("transform 1,000,000 points", async ({ bench }) => {
  const transform = Transform.createOriginAndMatrix(Point3d.create(4, 5, 6), rotation);
  await bench("ours", () => points.multiplyTransformInPlace(transform)).run();

  // gl-matrix takes its values column by column, so the row-wise coefficients go in transposed,
  // with the translation 4, 5, 6 last.
  const peer = mat4.fromValues(xx, yx, zx, 0, xy, yy, zy, 0, xz, yz, zz, 0, 4, 5, 6, 1);
  await bench("peer: gl-matrix", () => {
    vec3.forEach(peerPoints, 3, 0, count, vec3.transformMat4, peer);
  }).run();
});

test("rotate 1,000,000 points", async ({ bench }) => {
  await bench("ours", () => points.multiplyMatrix3dInPlace(rotation)).run();

  const peer = mat3.fromValues(xx, yx, zx, xy, yy, zy, xz, yz, zz);
  await bench("peer: gl-matrix", () => {
    vec3.forEach(peerPoints, 3, 0, count, vec3.transformMat3, peer);
  }).run();
});

test("range of 1,000,000 points", async ({ bench }) => {
  const range = new Range3d();
  await bench("ours", () => {
    // Passing the range in resets and reuses it, which spares an allocation per run.
    points.getRange(undefined, range);
  }).run();

  const box = new Float64Array(6);
  await bench("peer: loop by hand", () => rangeByHand(coordinates, box)).run();
});

test("append 1,000,000 points one by one", async ({ bench }) => {
  const appended = new GrowableXYZArray();
  // Clearing keeps the buffer, so the array grows during the first run only; later runs time the
  // bare pushes.
  await bench("ours", () => appendLine(appended, count)).run();

  const preallocated = new Float64Array(3 * count);
  await bench("peer: fill a preallocated array", () => fillLine(preallocated, count)).run();
});

function appendLine(xyz: GrowableXYZArray, length: number): void {
  xyz.clear();
  for (let i = 0; i < length; i++) xyz.pushXYZ(0.5 * i, 0.25 * i, 0.1 * i);
}

function fillLine(xyz: Float64Array, length: number): void {
  for (let i = 0; i < length; i++) {
    xyz[3 * i] = 0.5 * i;
    xyz[3 * i + 1] = 0.25 * i;
    xyz[3 * i + 2] = 0.1 * i;
  }
}

test("append an array of 1,000,000 points", async ({ bench }) => {
  const objects = points.getPoint3dArray();
  const appended = new GrowableXYZArray();
  await bench("ours", () => {
    appended.clear();
    appended.pushFrom(objects);
  }).run();

  const preallocated = new Float64Array(3 * count);
  await bench("peer: fill a preallocated array", () => {
    for (let i = 0; i < count; i++) {
      const point = objects[i];
      preallocated[3 * i] = point.x;
      preallocated[3 * i + 1] = point.y;
      preallocated[3 * i + 2] = point.z;
    }
  }).run();
});

test("append 1,000,000 packed points at once", async ({ bench }) => {
  const appended = new GrowableXYZArray();
  await bench("ours", () => {
    appended.clear();
    // A Float64Array is copied as one block, while the peer below copies number by number.
    appended.pushFrom(coordinates);
  }).run();

  const preallocated = new Float64Array(3 * count);
  await bench("peer: fill a preallocated array", () => {
    for (let i = 0; i < coordinates.length; i++) preallocated[i] = coordinates[i];
  }).run();
});

/**
 * Writes the lowest x, y, z and then the highest into the box, which needs room for six numbers:
 * the single point 1, 2, 3 gives 1, 2, 3, 1, 2, 3. Without points the lows stay at Infinity and
 * the highs at -Infinity. A NaN fails both comparisons and is passed over.
 */
function rangeByHand(xyz: Float64Array, box: Float64Array): void {
  let lowX = Infinity;
  let lowY = Infinity;
  let lowZ = Infinity;
  let highX = -Infinity;
  let highY = -Infinity;
  let highZ = -Infinity;
  for (let i = 0; i < xyz.length; i += 3) {
    const x = xyz[i];
    const y = xyz[i + 1];
    const z = xyz[i + 2];
    if (x < lowX) lowX = x;
    if (x > highX) highX = x;
    if (y < lowY) lowY = y;
    if (y > highY) highY = y;
    if (z < lowZ) lowZ = z;
    if (z > highZ) highZ = z;
  }
  box.set([lowX, lowY, lowZ, highX, highY, highZ]);
}
