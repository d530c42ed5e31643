import { mat3, vec3 } from "gl-matrix";
import { test } from "vitest";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix3d } from "./Matrix3d.ts";
import { PackedMatrix3dOps } from "./PackedMatrix3dOps.ts";

// Taken out of their module once: the test runner makes every look into one slow.
const { invert, multiply } = mat3;
const { invert: invertBare, multiplyMatrixMatrix: multiplyBare } = PackedMatrix3dOps;

const random = seededRandom(1);
const count = 1000;
const matrices = Array.from({ length: count }, () =>
  Matrix3d.fromJSON(Array.from({ length: 9 }, () => random.between(-1, 1))),
);
const bare = matrices.map((matrix) => matrix.coffs);
const peers = matrices.map((matrix) => mat3.fromValues(...columnByColumn(matrix)));

function columnByColumn(matrix: Matrix3d): Parameters<typeof mat3.fromValues> {
  const [xx, xy, xz, yx, yy, yz, zx, zy, zz] = matrix.coffs;
  return [xx, yx, zx, xy, yy, zy, xz, yz, zz];
}

test("rotate 1,000,000 packed vectors", async ({ bench }) => {
  const zero = Vector3d.createZero();
  const rotation = Matrix3d.createRigidHeadsUp(Vector3d.create(1, 2, 3));
  const packed = Float64Array.from({ length: 3_000_000 }, () => random.between(-1e3, 1e3));
  await bench("ours", () => {
    PackedMatrix3dOps.transformPoints(packed, 1_000_000, rotation.coffs, zero, zero);
  }).run();

  const peer = mat3.fromValues(...columnByColumn(rotation));
  const peerPacked = Float32Array.from(packed);
  await bench("peer: gl-matrix", () => {
    vec3.forEach(peerPacked, 3, 0, 1_000_000, vec3.transformMat3, peer);
  }).run();
});

test("multiply 1,000 matrices", async ({ bench }) => {
  const product = new Matrix3d();
  await bench("ours", () => {
    for (let i = 1; i < count; i++) matrices[i - 1].multiplyMatrixMatrix(matrices[i], product);
  }).run();

  await bench("ours, bare arrays", () => {
    for (let i = 1; i < count; i++) multiplyBare(bare[i - 1], bare[i], product.coffs);
  }).run();

  const peerProduct = mat3.create();
  await bench("peer: gl-matrix", () => {
    for (let i = 1; i < count; i++) multiply(peerProduct, peers[i - 1], peers[i]);
  }).run();
});

test("invert 1,000 matrices, each into an array of its own", async ({ bench }) => {
  await bench("ours", () => {
    for (let i = 0; i < count; i++) matrices[i].computeCachedInverse(false);
  }).run();

  const inverses = bare.map(() => PackedMatrix3dOps.create());
  await bench("ours, bare arrays", () => {
    for (let i = 0; i < count; i++) invertBare(bare[i], inverses[i]);
  }).run();

  const peerInverses = peers.map(() => mat3.create());
  await bench("peer: gl-matrix", () => {
    for (let i = 0; i < count; i++) invert(peerInverses[i], peers[i]);
  }).run();
});
