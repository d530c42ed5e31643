/*
 * Times how long 10,000 solids take to be written and read, as bytes and as JSON, each next to a
 * simpler operation for comparison. The solids, their bytes and their JSON are made once when the
 * module loads, so that work stays out of the measured times and all tests share the same input.
 */
import { test } from "vitest";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { CorvaneGeometryFlatBuffer } from "./CorvaneGeometryFlatBuffer.ts";
import { VarnixJson } from "./VarnixJson.ts";

const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);

/** Boxes, cylinders and plates, as a building has them */
const bodies: GeometryQuery[] = Array.from({ length: 10_000 }, (_, i) => {
  const x = i / 7;
  // The remainder deals the kinds out in turn: 3,334 boxes, 3,333 cylinders and 3,333 plates.
  if (i % 3 === 0) return Box.createQvfBox(at(x, 0), Vector3d.unitX(), Vector3d.unitY(), at(x, 0, 2), 1, 2, 1, 2, true);
  // Equal radii make the cone a cylinder. It leans, as its end lies 1 further along Y than its
  // start.
  if (i % 3 === 1) return Cone.createAxisPoints(at(x, 0), at(x, 1, 3), 1, 1, true) as Cone;
  const outline = Loop.createPolygon([at(x, 0), at(x + 3, 0), at(x + 3, 2), at(x, 2)]);
  return LinearSweep.create(outline, at(0, 0, 0.3), true) as LinearSweep;
});
const bytes = CorvaneGeometryFlatBuffer.geometryToBytes(bodies) as Uint8Array;
const json = VarnixJson.Writer.toVarnixJson(bodies);
const text = JSON.stringify(json);

test("write 10,000 bodies as bytes", async ({ bench }) => {
  await bench("ours", () => CorvaneGeometryFlatBuffer.geometryToBytes(bodies)).run();
  await bench("peer: copy in memory", () => bodies.map((body) => body.clone())).run();
});

test("read 10,000 bodies from bytes", async ({ bench }) => {
  await bench("ours", () => CorvaneGeometryFlatBuffer.bytesToGeometry(bytes)).run();
  await bench("peer: copy in memory", () => bodies.map((body) => body.clone())).run();
});

test("write 10,000 bodies as JSON", async ({ bench }) => {
  // Covers both steps, building the objects and turning them into text; the peer does only the
  // second, on objects made beforehand.
  await bench("ours", () => JSON.stringify(VarnixJson.Writer.toVarnixJson(bodies))).run();
  await bench("peer: JSON.stringify", () => JSON.stringify(json)).run();
});

test("read 10,000 bodies from JSON", async ({ bench }) => {
  // Parsing the text is part of both measurements, so the difference is what building the geometry
  // costs.
  await bench("ours", () => VarnixJson.Reader.parseArray(JSON.parse(text))).run();
  await bench("peer: JSON.parse", () => JSON.parse(text)).run();
});
