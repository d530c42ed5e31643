/*
 * Times point transforms and matrix products against gl-matrix on the same seeded data. One rigid
 * transform and its gl-matrix copy serve both point benchmarks, while the product benchmark builds
 * its own transforms. The point loops write over their inputs, so a repeated run starts from the
 * images of the one before.
 */
import { mat4, vec3 } from "gl-matrix";
import { test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix3d } from "./Matrix3d.ts";
import { PackedMatrix3dOps } from "./PackedMatrix3dOps.ts";
import { Transform } from "./Transform.ts";

const random = seededRandom(1);
const rotation = Matrix3d.createRigidHeadsUp(Point3d.create(1, 2, 3));
const transform = Transform.createOriginAndMatrix(Point3d.create(4, 5, 6), rotation);
const peer = toPeer(transform);

function toPeer({ matrix, origin }: Transform): mat4 {
  const [xx, xy, xz, yx, yy, yz, zx, zy, zz] = matrix.coffs;
  // gl-matrix stores a matrix column by column, so the rows are transposed here and the origin
  // fills the last four places.
  return mat4.fromValues(xx, yx, zx, 0, xy, yy, zy, 0, xz, yz, zz, 0, origin.x, origin.y, origin.z, 1);
}

test("transform 1,000,000 packed points", async ({ bench }) => {
  const zero = Point3d.createZero();
  const packed = Float64Array.from({ length: 3_000_000 }, () => random.between(-1e3, 1e3));
  await bench("ours", () => {
    PackedMatrix3dOps.transformPoints(packed, 1_000_000, rotation.coffs, zero, transform.origin);
  }).run();

  const peerPacked = Float32Array.from(packed);
  await bench("peer: gl-matrix", () => {
    vec3.forEach(peerPacked, 3, 0, 1_000_000, vec3.transformMat4, peer);
  }).run();
});

test("transform 10,000 point objects", async ({ bench }) => {
  const points = Array.from({ length: 10_000 }, () => Point3d.create(random.next(), random.next(), random.next()));
  const peers = points.map((point) => vec3.fromValues(point.x, point.y, point.z));
  // The matrix is rigid, so repeated runs move the points by bounded steps and don't blow up their
  // coordinates.
  await bench("ours", () => transform.multiplyPoint3dArrayInPlace(points)).run();

  await bench("peer: gl-matrix", () => {
    for (let i = 0; i < peers.length; i++) vec3.transformMat4(peers[i], peers[i], peer);
  }).run();
});

test("multiply 10,000 transforms", async ({ bench }) => {
  // One flat run of twelve numbers, which `fromJSON` accepts as three rows of four.
  const rows = () => Array.from({ length: 12 }, () => random.between(-1, 1));
  const transforms = Array.from({ length: 10_000 }, () => Transform.fromJSON(rows()));
  const peers = transforms.map(toPeer);
  // A single receiver, never one of the factors, keeps the creation of result transforms out of
  // the timing.
  const product = Transform.createIdentity();
  await bench("ours", () => {
    for (let i = 1; i < transforms.length; i++) transforms[i - 1].multiplyTransformTransform(transforms[i], product);
  }).run();

  const peerProduct = mat4.create();
  await bench("peer: gl-matrix", () => {
    for (let i = 1; i < peers.length; i++) mat4.multiply(peerProduct, peers[i - 1], peers[i]);
  }).run();
});
