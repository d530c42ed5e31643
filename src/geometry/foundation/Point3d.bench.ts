/*
 * Times the unit cross product of Vector3d against the same steps in gl-matrix. Both runs walk the
 * neighbouring pairs of one shared random list and reuse their result objects.
 */
import { vec3 } from "gl-matrix";
import { test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Vector3d } from "./Point3d.ts";

const count = 100_000;
const random = seededRandom(1);
const vectors = Array.from({ length: count }, () => new Vector3d(random.signed(), random.signed(), random.signed()));
const peers = vectors.map((vector) => vec3.fromValues(vector.x, vector.y, vector.z));

test("unit cross products of 100,000 neighbours", async ({ bench }) => {
  const unit = new Vector3d();
  const sum = new Vector3d();
  await bench("ours", () => {
    for (let i = 1; i < count; i++) {
      // For parallel neighbours the call returns undefined and leaves the product in unit without
      // normalizing it, so that mustn't be added.
      if (vectors[i - 1].unitCrossProduct(vectors[i], unit)) sum.addInPlace(unit);
    }
  }).run();

  const peerUnit = vec3.create();
  const peerSum = vec3.create();
  await bench("peer: gl-matrix", () => {
    for (let i = 1; i < count; i++) {
      vec3.normalize(peerUnit, vec3.cross(peerUnit, peers[i - 1], peers[i]));
      vec3.add(peerSum, peerSum, peerUnit);
    }
  }).run();
});
