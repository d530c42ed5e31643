/*
 * Times the builder on a thousand boxes, cylinders and walls with windows, each against a peer
 * that writes the same kind of mesh by hand. The solids are made once, outside what is timed.
 * `facetAll` sends each through a new `PolyfaceBuilder`; `writeAll` resets two shared counters,
 * lets a callback append to two shared arrays, and copies out the part in use. So solids are
 * written strictly one after another, and their indices count from their own first point.
 */
import { test } from "vitest";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { ParityRegion } from "#geometry/curves/chains/ParityRegion.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";
import { PolyfaceBuilder } from "./PolyfaceBuilder.ts";

const count = 1000;
const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);

/** Each into a mesh of its own. */
function facetAll(solids: readonly SolidPrimitive[]): unknown {
  return solids.map((solid) => {
    const builder = PolyfaceBuilder.create(options);
    builder.addGeometryQuery(solid);
    return builder.claimPolyface(false);
  });
}

const options = StrokeOptions.createForFacets();
options.chordTol = 0.005;

/** Where a mesh is written before it is copied out. */
const points = new Float64Array(3e4);
/**
 * Room for 10,000 points and 30,000 indices per solid. A write past the end of a typed array is
 * dropped without an error, so a larger shape needs larger arrays. A wall takes 88 points and 548
 * indices.
 */
const indices = new Uint32Array(3e4);
let pointCount = 0;
let indexCount = 0;

/** The same written by hand: the mesh is two packed arrays. */
function writeAll<Solid>(solids: readonly Solid[], write: (solid: Solid) => void): unknown {
  return solids.map((solid) => {
    pointCount = 0;
    indexCount = 0;
    write(solid);
    return { points: points.slice(0, 3 * pointCount), indices: indices.slice(0, indexCount) };
  });
}

function addPoint(x: number, y: number, z: number): number {
  points[3 * pointCount] = x;
  points[3 * pointCount + 1] = y;
  points[3 * pointCount + 2] = z;
  return pointCount++;
}

function addQuad(a: number, b: number, c: number, d: number): void {
  indices[indexCount++] = a;
  indices[indexCount++] = b;
  indices[indexCount++] = c;
  indices[indexCount++] = d;
}

function addTriangle(a: number, b: number, c: number): void {
  indices[indexCount++] = a;
  indices[indexCount++] = b;
  indices[indexCount++] = c;
}

const boxes = Array.from({ length: count }, (_, i) =>
  Box.createQvfBox(at(i, 0), Vector3d.unitX(), Vector3d.unitY(), at(i, 0, 2), 1, 2, 1, 2, true),
);

test("1,000 boxes to facets", async ({ bench }) => {
  await bench("ours", () => facetAll(boxes)).run();
  await bench("peer: by hand", () =>
    writeAll(boxes, (box) => {
      const [a, b, c, d, e, f, g, h] = box.getCorners().map(({ x, y, z }) => addPoint(x, y, z));
      // The quads take the corners with x running fastest, then y, then z, so a to d are at the
      // bottom. Each runs counterclockwise as seen from outside: a, c, d, b is clockwise from
      // above, and so faces down.
      addQuad(a, c, d, b);
      addQuad(e, f, h, g);
      addQuad(a, b, f, e);
      addQuad(b, d, h, f);
      addQuad(d, c, g, h);
      addQuad(c, a, e, g);
    }),
  ).run();
});

const cylinders = Array.from(
  { length: count },
  (_, i) => Cone.createAxisPoints(at(i, 0), at(i, 1, 3), 1, 1, true) as Cone,
);

test("1,000 cylinders to facets", async ({ bench }) => {
  await bench("ours", () => facetAll(cylinders)).run();
  await bench("peer: by hand", () =>
    writeAll(cylinders, (cylinder) => {
      const numSides = options.applyTolerancesToArc(1);
      const start = pointCount;
      const bottom = cylinder.getCenterA();
      const axis = bottom.vectorTo(cylinder.getCenterB());
      const u = cylinder.getVectorX();
      const v = cylinder.getVectorY();
      for (let i = 0; i < numSides; i++) {
        const c = Math.cos((2 * Math.PI * i) / numSides);
        const s = Math.sin((2 * Math.PI * i) / numSides);
        const x = bottom.x + c * u.x + s * v.x;
        const y = bottom.y + c * u.y + s * v.y;
        const z = bottom.z + c * u.z + s * v.z;
        addPoint(x, y, z);
        addPoint(x + axis.x, y + axis.y, z + axis.z);
      }
      for (let i = 0; i < numSides; i++) {
        // Bottom points are even, and the ones above them are one higher. The remainder leads the
        // last side back to the first points.
        const a = start + 2 * i;
        const b = start + 2 * ((i + 1) % numSides);
        addQuad(a, b, b + 1, a + 1);
        // The caps are fans from the first corner. The first and the last side touch that corner
        // and would give triangles without area, so n sides leave n - 2 for each cap. The bottom
        // ones take b before a, to face down.
        if (i > 0 && i + 1 < numSides) {
          addTriangle(start, b, a);
          addTriangle(start + 1, a + 1, b + 1);
        }
      }
    }),
  ).run();
});

/** A wall with ten windows */
const rectangle = (x: number, y: number, width: number, height: number): [number, number][] => [
  [x, y],
  [x + width, y],
  [x + width, y + height],
  [x, y + height],
];
const outlines = [rectangle(0, 0, 30, 3), ...Array.from({ length: 10 }, (_, i) => rectangle(3 * i + 1, 1, 1, 1.5))];
const walls = Array.from({ length: count }, (_, i) => {
  const loops = outlines.map((outline) => Loop.createPolygon(outline.map(([x, y]) => at(x, y, i))));
  return LinearSweep.create(ParityRegion.createLoops(loops), at(0, 0, 0.3), true) as LinearSweep;
});

test("1,000 walls with openings to facets", async ({ bench }) => {
  await bench("ours", () => facetAll(walls)).run();
  const flat = Float64Array.from(outlines.flat(2));
  const starts = outlines.map((_, i) => 4 * i);
  await bench("peer: by hand", () =>
    writeAll([...walls.keys()], (wall) => {
      const start = pointCount;
      const numVertices = flat.length / 2;
      for (let i = 0; i < numVertices; i++) {
        addPoint(flat[2 * i], flat[2 * i + 1], wall);
        addPoint(flat[2 * i], flat[2 * i + 1], wall + 0.3);
      }
      for (let i = 0; i < numVertices; i++) {
        const a = start + 2 * i;
        // Each run of four closes on itself: after vertex 7 comes 4, not 8.
        const b = start + 2 * (i % 4 === 3 ? i - 3 : i + 1);
        // The windows' outlines run counterclockwise like the wall's. Their sides have to face
        // into the opening, though, so these quads are turned over.
        if (i < 4) addQuad(a, b, b + 1, a + 1);
        else addQuad(b, a, a + 1, b + 1);
      }
      // 44 vertices and ten holes make 44 + 2 * 10 - 2 = 62 triangles, used for both caps.
      const triangles = triangulateLoops(flat, starts) ?? [];
      for (let i = 0; i < triangles.length; i += 3) {
        const [a, b, c] = [triangles[i], triangles[i + 1], triangles[i + 2]];
        addTriangle(start + 2 * a, start + 2 * c, start + 2 * b);
        addTriangle(start + 2 * a + 1, start + 2 * b + 1, start + 2 * c + 1);
      }
    }),
  ).run();
});
