/*
 * Puts a flat loop, a polyface, a sphere and a box through one accumulator, then measures the
 * triangles that come out. Normals are compared with the direction that each triangle's corner
 * order gives, and the summed area shows that no surface is lost or doubled.
 */
import { expect, test } from "vitest";
import { DisplayParams, DisplayParamsType } from "#common/render/mesh/DisplayParams.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { GeometryAccumulator } from "./GeometryAccumulator.ts";
import { PrimitiveLoopGeometry, PrimitivePolyfaceGeometry, SolidPrimitiveGeometry } from "./primitiveGeometry.ts";

test("shapes, facets and solids that share a mesh have normals that face as their triangles do", () => {
  // All geometries share these params, and order isn't preserved, so nothing in their looks or
  // sequence keeps them in separate meshes.
  const params = new DisplayParams({ type: DisplayParamsType.Mesh, lineColor: ColorDef.red, fillColor: ColorDef.red });
  const placement = Transform.createTranslationXYZ(100, 0, 0);
  const corners = [Point3d.create(0, 0, 0), Point3d.create(4, 0, 0), Point3d.create(4, 3, 0)];
  const facet = IndexedPolyface.create();
  // The facet is the same triangle as the loop, lifted by 5 so that the two don't coincide.
  for (const { x, y, z } of corners) facet.addPointIndex(facet.addPointXYZ(x, y, z + 5));
  facet.terminateFacet();
  const box = Box.createRange(new Range3d(0, 0, 10, 1, 1, 11), true);
  const geometries = [
    new PrimitiveLoopGeometry(Loop.createPolygon(corners), params, placement),
    new PrimitivePolyfaceGeometry(facet, params, placement),
    new SolidPrimitiveGeometry(Sphere.createCenterRadius(Point3d.create(0, 0, 20), 2), params, placement),
    ...(box ? [new SolidPrimitiveGeometry(box, params, placement)] : []),
  ];
  const accumulator = new GeometryAccumulator();
  for (const geometry of geometries) accumulator.add(geometry);
  const meshes = accumulator.toMeshes({ chordTolerance: 0.1, wantNormals: true, preserveOrder: false, feature: 0 });

  let area = 0;
  for (const { points, normals, triangles } of meshes) {
    expect(normals).toHaveLength(points.length);
    for (let i = 0; i < triangles.indices.length; i += 3) {
      const at = triangles.indices.slice(i, i + 3);
      const [a, b, c] = Array.from(at, (index) => Point3d.createFrom(points[index]));
      // The cross product is as long as twice the triangle's area, hence the halving. Dotted with
      // a unit normal it must exceed 0.8 of its length, which allows about 37 degrees between
      // them: a ball's normals lean away from its flat facets.
      const facing = a.crossProductToPoints(b, c);
      area += facing.magnitude() / 2;
      for (const index of at)
        expect(OctEncodedNormal.decodeValue(normals[index]).dotProduct(facing)).toBeGreaterThan(
          0.8 * facing.magnitude(),
        );
    }
  }
  // Two triangles of 6, a box of 6, and a ball of 50 that its facets don't quite reach.
  expect(area).toBeGreaterThan(12 + 6 + 45);
  expect(area).toBeLessThan(12 + 6 + 16 * Math.PI);
  // The ball reaches from -2 to 2 in x, and the placement moves it by 100, so the lowest x is 98.
  expect(accumulator.computeRange().low.x).toBe(98);
});
