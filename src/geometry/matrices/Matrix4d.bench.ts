/*
 * Times products, inverses and point transforms of Matrix4d against gl-matrix on the same random
 * input. One seeded generator fills the matrices while the module loads, and the peers hold their
 * values rounded to single precision, in the layout that gl-matrix reads. The matrix tests share
 * both arrays and write their results elsewhere; the point tests make data of their own, which
 * repeated runs overwrite in place.
 */
import { mat4, vec3, vec4 } from "gl-matrix";
import { test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Matrix4d } from "./Matrix4d.ts";

// Taken out of their module once: the test runner makes every look into one slow.
const { invert, multiply, create } = mat4;
const { transformMat4 } = vec3;

const random = seededRandom(1);
const count = 1000;
/**
 * Runs while the module loads, so the generator must already exist; the hoisted function may
 * follow.
 */
const matrices = Array.from({ length: count }, randomMatrix);
const peers = matrices.map(toPeer);

function randomMatrix(): Matrix4d {
  const matrix = new Matrix4d();
  for (let i = 0; i < 16; i++) matrix._coffs[i] = random.between(-1, 1);
  return matrix;
}

/** Column by column. */
function toPeer(matrix: Matrix4d): mat4 {
  return Float32Array.from(matrix.cloneTransposed()._coffs);
}

test("multiply 1,000 matrices", async ({ bench }) => {
  const product = new Matrix4d();
  await bench("ours", () => {
    // The product is neither factor, so it is overwritten and no matrix is made. Neighbours are
    // paired, 0 with 1 up to 998 with 999.
    for (let i = 1; i < count; i++) matrices[i - 1].multiplyMatrixMatrix(matrices[i], product);
  }).run();

  const peerProduct = create();
  await bench("peer: gl-matrix", () => {
    for (let i = 1; i < count; i++) multiply(peerProduct, peers[i - 1], peers[i]);
  }).run();
});

test("multiply 1,000 matrices, each product a new matrix", async ({ bench }) => {
  await bench("ours", () => {
    for (let i = 1; i < count; i++) matrices[i - 1].multiplyMatrixMatrix(matrices[i]);
  }).run();

  await bench("peer: gl-matrix", () => {
    for (let i = 1; i < count; i++) multiply(create(), peers[i - 1], peers[i]);
  }).run();
});

test("invert 1,000 matrices", async ({ bench }) => {
  const inverse = new Matrix4d();
  await bench("ours", () => {
    for (let i = 0; i < count; i++) matrices[i].createInverse(inverse);
  }).run();

  const peerInverse = create();
  await bench("peer: gl-matrix", () => {
    for (let i = 0; i < count; i++) invert(peerInverse, peers[i]);
  }).run();
});

test("transform 250,000 packed points with weights", async ({ bench }) => {
  const matrix = Matrix4d.createTranslationAndScaleXYZ(1, 2, 3, 1, -1, 1);
  const packed = Float64Array.from({ length: 1_000_000 }, () => random.between(-1e3, 1e3));
  // Repeats work on their own output: (x, y, z, w) becomes (x + w, 2w - y, z + 3w), so values
  // drift by steps and do not multiply.
  await bench("ours", () => matrix.multiplyBlockedFloat64ArrayInPlace(packed)).run();

  const peer = toPeer(matrix);
  const peerPacked = Float32Array.from(packed);
  await bench("peer: gl-matrix", () => {
    vec4.forEach(peerPacked, 4, 0, 250_000, vec4.transformMat4, peer);
  }).run();
});

test("project 10,000 point objects", async ({ bench }) => {
  const points = Array.from({ length: 10_000 }, () => Point3d.create(random.next(), random.next(), random.next()));
  const peerPoints = points.map((point) => vec3.fromValues(point.x, point.y, point.z));
  // A half turn, so that the points stay where weights are good however often it is repeated.
  const matrix = Matrix4d.createRowValues(-1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 2);
  // Makes the diagonal -2, -2, 2, 2, so that dividing by the weight 2 gives (-x, -y, z). Without
  // this the weight would halve the points at each pass.
  matrix.scaleRowsInPlace(2, 2, 2, 1);
  await bench("ours", () => matrix.multiplyPoint3dArrayQuietNormalize(points)).run();

  const peer = toPeer(matrix);
  await bench("peer: gl-matrix", () => {
    for (let i = 0; i < peerPoints.length; i++) transformMat4(peerPoints[i], peerPoints[i], peer);
  }).run();
});
