/*
 * Times four operations of `PolygonOps` on a polygon of a million vertices, each beside a plain
 * loop for the same task. The vertices are built once, when the module loads, and all runs share
 * them: the operations take the `GrowableXYZArray`, the loops the `Float64Array` it was made from.
 * The loops return their result or write it to an array that the caller provides.
 */
import { test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "./PolygonOps.ts";

/** A circle with many waves on a slope, as a packed run of x, y, z. */
const count = 1_000_000;
const xyz = new Float64Array(3 * count);
for (let i = 0; i < count; i++) {
  const radians = (2 * Math.PI * i) / count;
  // Between 90 and 110 in 50 waves: concave in places, but the outline never crosses itself.
  const radius = 100 + 10 * Math.sin(50 * radians);
  const x = 1000 + radius * Math.cos(radians);
  const y = 2000 + radius * Math.sin(radians);
  // Heights on a single slope keep the polygon flat.
  xyz.set([x, y, 0.3 * x + 0.2 * y], 3 * i);
}
const polygon = GrowableXYZArray.create(xyz);

test("area in xy of 1,000,000 vertices", async ({ bench }) => {
  await bench("ours", () => {
    PolygonOps.areaXY(polygon);
  }).run();
  await bench("peer: loop by hand", () => {
    areaXYByHand(xyz);
  }).run();
});

test("area and normal in space of 1,000,000 vertices", async ({ bench }) => {
  const normal = new Vector3d();
  await bench("ours", () => {
    PolygonOps.areaNormal(polygon, normal);
  }).run();
  // Allocated outside the timed function, which only writes to it.
  const sums = new Float64Array(3);
  await bench("peer: loop by hand", () => areaNormalByHand(xyz, sums)).run();
});

test("centroid, area and normal in space of 1,000,000 vertices", async ({ bench }) => {
  const ray = Ray3d.createZero();
  await bench("ours", () => {
    PolygonOps.centroidAreaNormal(polygon, ray);
  }).run();
  const sums = new Float64Array(6);
  await bench("peer: loop by hand", () => centroidByHand(xyz, sums)).run();
});

test("point in a polygon of 1,000,000 vertices", async ({ bench }) => {
  await bench("ours", () => {
    // About 68 from the center at (1000, 2000), so well inside the smallest radius of 90: no edge
    // holds the point and ends the pass early.
    PolygonOps.classifyPointInPolygonXY(1060.5, 2030.25, polygon);
  }).run();
  await bench("peer: loop by hand", () => {
    isInsideByHand(1060.5, 2030.25, xyz);
  }).run();
});

function areaXYByHand(data: Float64Array): number {
  const x0 = data[0];
  const y0 = data[1];
  let sum = 0;
  for (let i = 3; i + 3 < data.length; i += 3) {
    // Twice the signed area of a triangle at vertex 0. The two edges that meet there would add
    // nothing, so the loop leaves them out.
    sum += (data[i] - x0) * (data[i + 4] - y0) - (data[i + 1] - y0) * (data[i + 3] - x0);
  }
  return 0.5 * sum;
}

function areaNormalByHand(data: Float64Array, sums: Float64Array): void {
  const x0 = data[0];
  const y0 = data[1];
  const z0 = data[2];
  let x = 0;
  let y = 0;
  let z = 0;
  for (let i = 3; i + 3 < data.length; i += 3) {
    const ux = data[i] - x0;
    const uy = data[i + 1] - y0;
    const uz = data[i + 2] - z0;
    const vx = data[i + 3] - x0;
    const vy = data[i + 4] - y0;
    const vz = data[i + 5] - z0;
    x += uy * vz - uz * vy;
    y += uz * vx - ux * vz;
    z += ux * vy - uy * vx;
  }
  sums[0] = 0.5 * x;
  sums[1] = 0.5 * y;
  sums[2] = 0.5 * z;
}

function centroidByHand(data: Float64Array, sums: Float64Array): void {
  areaNormalByHand(data, sums);
  const area = Math.hypot(sums[0], sums[1], sums[2]);
  const nx = sums[0] / area;
  const ny = sums[1] / area;
  const nz = sums[2] / area;
  const x0 = data[0];
  const y0 = data[1];
  const z0 = data[2];
  let x = 0;
  let y = 0;
  let z = 0;
  for (let i = 3; i + 3 < data.length; i += 3) {
    const ux = data[i] - x0;
    const uy = data[i + 1] - y0;
    const uz = data[i + 2] - z0;
    const vx = data[i + 3] - x0;
    const vy = data[i + 4] - y0;
    const vz = data[i + 5] - z0;
    // Twice the triangle's area, and `u + v` is three times the offset of its centroid: hence the
    // division by 6 below.
    const part = nx * (uy * vz - uz * vy) + ny * (uz * vx - ux * vz) + nz * (ux * vy - uy * vx);
    x += part * (ux + vx);
    y += part * (uy + vy);
    z += part * (uz + vz);
  }
  sums[3] = x0 + x / (6 * area);
  sums[4] = y0 + y / (6 * area);
  sums[5] = z0 + z / (6 * area);
}

function isInsideByHand(x: number, y: number, data: Float64Array): boolean {
  let isInside = false;
  for (let i = 0, j = data.length - 3; i < data.length; j = i, i += 3) {
    const yi = data[i + 1];
    const yj = data[j + 1];
    // A vertex at height y counts as not above, so a crossing there is counted once, and the
    // division is reached only when yi and yj differ.
    if (yi > y !== yj > y && x < ((data[j] - data[i]) * (y - yi)) / (yj - yi) + data[i]) isInside = !isInside;
  }
  return isInside;
}
