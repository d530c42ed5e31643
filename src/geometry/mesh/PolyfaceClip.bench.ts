/*
 * Times plane clipping, a volume sum and a closedness check on one large torus, and beside each of
 * them a plain loop over the same mesh arrays as a yardstick. The torus and the plane are built
 * once when the module loads, outside the timed callbacks, and all the tests share them. The works
 * must therefore leave the torus unchanged, or later timings would measure a different mesh.
 */
import { test } from "vitest";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "./IndexedPolyface.ts";
import { PolyfaceClip } from "./PolyfaceClip.ts";
import { PolyfaceQuery } from "./PolyfaceQuery.ts";

/** A closed torus of triangles. */
function createTorus(count: number): IndexedPolyface {
  const mesh = IndexedPolyface.create();
  for (let i = 0; i < count; i++) {
    for (let j = 0; j < count; j++) {
      const [u, v] = [(2 * Math.PI * i) / count, (2 * Math.PI * j) / count];
      const radius = 10 + 3 * Math.cos(v);
      mesh.addPointXYZ(radius * Math.cos(u), radius * Math.sin(u), 3 * Math.sin(v));
    }
  }
  // Matches the order in which the points were added, all j for one i before the next i. The
  // remainders wrap the last row and column onto the first, which closes the surface without
  // duplicate points: with a count of 708, at(708, 0) and at(0, 708) are both 0.
  const at = (i: number, j: number) => (i % count) * count + (j % count);
  for (let i = 0; i < count; i++) {
    for (let j = 0; j < count; j++) {
      const [a, b, c, d] = [at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)];
      for (const triangle of [
        [a, b, c],
        [a, c, d],
      ]) {
        for (const index of triangle) mesh.addPointIndex(index);
        mesh.terminateFacet(false);
      }
    }
  }
  return mesh;
}

/**
 * 708 × 708 quads of two triangles make 1,002,528 facets over 501,264 points.
 */
const torus = createTorus(708);
const plane = ClipPlane.createNormalAndPoint(Vector3d.create(1, 2, 3), Point3d.create(0.1, 0.2, 0.3));

/** Reads the coordinates of all corners once. */
function passOverArrays({ data: { point, pointIndex } }: IndexedPolyface): number {
  const xyz = point.float64Data;
  let sum = 0;
  for (let i = 0; i < pointIndex.length; i++) {
    const k = 3 * pointIndex[i];
    sum += xyz[k] + xyz[k + 1] + xyz[k + 2];
  }
  return sum;
}

const works: [string, () => unknown][] = [
  ["clip by a plane", () => plane && PolyfaceClip.clipPolyfaceClipPlane(torus, plane)],
  [
    "clip by a plane and ask for plain arrays",
    () => plane && PolyfaceClip.clipPolyfaceClipPlane(torus, plane).data.pointIndex,
  ],
  ["clip by a plane and close the cut", () => plane && PolyfaceClip.clipPolyfaceClipPlane(torus, plane, true, true)],
  ["volume", () => PolyfaceQuery.sumTetrahedralVolumes(torus)],
  ["match the edges to tell whether it is closed", () => PolyfaceQuery.isPolyfaceClosedByEdgePairing(torus)],
];

for (const [name, run] of works) {
  test(`mesh of 1,000,000 facets: ${name}`, async ({ bench }) => {
    await bench("ours", () => {
      run();
    }).run();
    await bench("peer: one pass over its arrays", () => {
      passOverArrays(torus);
    }).run();
  });
}
