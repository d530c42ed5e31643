/*
 * Checks the mesh builder through its public calls: a test feeds it facets by index, by
 * coordinates, from a strip, a fan or another mesh, claims the mesh, and then looks at corner
 * indices, facet sizes, normals or parameters. Two helpers carry much of this, one switching on
 * options and one cutting the flat index array into facets. Whether the mesh is claimed with or
 * without merging decides which indices an expectation may use. Builders are made afresh within
 * each test, so no state passes between tests.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { SortableEdge } from "./IndexedEdgeMatcher.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { type FacetSector, PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";

/**
 * Starts from the facet defaults and sets just the named flags to true, so a test states only the
 * data it needs.
 */
function createOptions(...needs: ("needNormals" | "needParams" | "needColors" | "shouldTriangulate")[]): StrokeOptions {
  return Object.assign(StrokeOptions.createForFacets(), Object.fromEntries(needs.map((need) => [need, true])));
}

/**
 * The corners of all facets lie in one array; each facet is the slice from its facetIndex0 up to
 * but not including its facetIndex1.
 */
function listFacets(mesh: IndexedPolyface, indices: readonly number[] = mesh.data.pointIndex): number[][] {
  return Array.from({ length: mesh.facetCount }, (_, i) => indices.slice(mesh.facetIndex0(i), mesh.facetIndex1(i)));
}

describe("PolyfaceBuilderBase", () => {
  test("adds facets by index, turned over while the flag is set", () => {
    const builder = PolyfaceBuilderBase.create();
    for (const point of pointsFromText("0,0 1,0 1,1 0,1")) builder.addPoint(point);
    const addAll = () => {
      builder.addIndexedTrianglePointIndexes(0, 1, 2);
      // The quad takes its edges side by side, A0, A1, B0, B1, so 0, 1, 3, 2 goes round as 0, 1,
      // 2, 3. Turned over, the first corner stays and the rest run backwards: 0, 3, 2, 1.
      builder.addIndexedQuadPointIndexes(0, 1, 3, 2);
    };
    addAll();
    builder.toggleReversedFacetFlag();
    addAll();
    // Claimed without merging, so that the indices can be compared with those passed in.
    const mesh = builder.claimPolyface(false);
    expect(listFacets(mesh)).toEqual([
      [0, 1, 2],
      [0, 1, 2, 3],
      [0, 2, 1],
      [0, 3, 2, 1],
    ]);
  });

  // Trailing points equal to the first are dropped before counting: six points become four, while
  // the second case shrinks from four to two and adds nothing.
  test.each<[string, string, number[]]>([
    ["closed several times", "0,0 1,0 1,1 0,1 0,0 0,0", [4]],
    ["with two different points", "0,0 1,0 0,0 0,0", []],
    ["open", "0,0 1,0 1,1", [3]],
  ])("adds a polygon %s", (_, text, sizes) => {
    const builder = PolyfaceBuilderBase.create();
    builder.addPolygon(pointsFromText(text));
    builder.addPolygonGrowableXYZArray(GrowableXYZArray.create(pointsFromText(text)));
    // The sizes appear twice because the same polygon goes in once as an array and once as a
    // packed collection.
    expect(listFacets(builder.claimPolyface()).map((facet) => facet.length)).toEqual([...sizes, ...sizes]);
  });

  test("leaves out edges and facets that are gone when points are merged", () => {
    const builder = PolyfaceBuilderBase.create(createOptions("needNormals"));
    // Points 3 and 4 are only 1e-7 apart, so merging makes them one. The triangle 1, 3, 4 then
    // collapses, and the quad 5, 1, 3, 4 becomes a triangle.
    const corners = pointsFromText("0,0 4,0 4,3 0,3 0,3.0000001 0,1").map((point) => builder.addPoint(point));
    // A face without width between two others
    builder.addIndexedTrianglePointIndexes(corners[1], corners[3], corners[4]);
    builder.endFace();
    builder.addIndexedQuadPointIndexes(corners[0], corners[1], corners[3], corners[2]);
    builder.addIndexedQuadPointIndexes(corners[5], corners[1], corners[4], corners[3]);
    builder.endFace();
    const mesh = builder.claimPolyface();
    expect(listFacets(mesh).map((facet) => new Set(facet).size)).toEqual([4, 3]);
    expect([mesh.data.normalIndex?.length, mesh.data.edgeVisible.length]).toEqual([7, 7]);
    // The first face held only the collapsed triangle, so the facet that is now number 0 must
    // still lead to the second face.
    expect(mesh.tryGetFaceData(0)).toBe(mesh.data.face[1]);
  });

  test("gives facets the data they lack", () => {
    const builder = PolyfaceBuilderBase.create(createOptions("needNormals", "needParams", "needColors"));
    // A 3 by 4 rectangle in the plane x = 5, given without normal or parameters. Its winding makes
    // the normal point to negative x.
    builder.addPolygon(pointsFromText("5,5,0 5,5,3 5,9,3 5,9,0"));
    builder.addTriangleFacet(pointsFromText("0,0 1,0 0,1"), pointsFromText("7,7 8,7 7,8"));
    expect(builder.endFace()).toBe(true);
    const visitor = builder.claimPolyface().createVisitor();
    // Array elements are evaluated from left to right, so the visitor has moved before its normal
    // is read.
    expect([visitor.moveToNextFacet(), visitor.getNormal(3)?.toArray()]).toEqual([true, [-1, 0, 0]]);
    const params = [0, 1, 2, 3].map((i) => visitor.getParam(i) ?? Point3d.create());
    // Parameters that are found are distances within the facet, so they enclose the same area, 3 ×
    // 4 = 12. The absolute value leaves their winding open.
    expect(Math.abs(PolygonOps.areaXY(params.map(({ x, y }) => Point3d.create(x, y))))).toBeCloseTo(12);
    expect([visitor.moveToNextFacet(), visitor.getNormal(0)?.toArray()]).toEqual([true, [0, 0, 1]]);
    expect(visitor.getParam(1)).toMatchObject({ x: 8, y: 7 });
  });

  test("makes triangles of a strip, and drops what has no area", () => {
    const sector = (x: number, y: number, xyzIndex: number): FacetSector => ({ xyz: Point3d.create(x, y), xyzIndex });
    const corners = [sector(0, 0, 0), sector(1, 0, 1), sector(0, 1, 2), sector(1, 1, 3)] as const;
    const count = (shouldTriangulate: boolean, order: number[]) => {
      const builder = PolyfaceBuilderBase.create(
        createOptions(...(shouldTriangulate ? ["shouldTriangulate" as const] : [])),
      );
      // Points go in by rising xyzIndex, so that the index each sector names is the one its point
      // gets.
      for (const { xyz } of corners) builder.addPoint(xyz);
      const [a0, a1, b0, b1] = order.map((i) => corners[i]);
      builder.addSectorQuadA01B01(a0, a1, b0, b1);
      return listFacets(builder.claimPolyface()).map((facet) => facet.length);
    };
    expect([count(true, [0, 1, 2, 3]), count(false, [0, 1, 2, 3])]).toEqual([[3, 3], [4]]);
    // With A0 and A1 equal, the first of the two triangles is dropped; without triangulation, the
    // quad falls back to a single triangle.
    expect([count(true, [0, 0, 2, 3]), count(false, [0, 0, 2, 3])]).toEqual([[3], [3]]);
    expect([count(true, [0, 0, 2, 2]), count(false, [0, 0, 2, 2])]).toEqual([[], []]);
  });

  test("adds a fan either way up", () => {
    const builder = PolyfaceBuilderBase.create();
    const lineString = LineString3d.createPoints(pointsFromText("1,0 2,0 2,1 2,2 1,2"));
    builder.addTriangleFan(Point3d.create(0, 1), lineString, false);
    builder.addTriangleFan(Point3d.create(0, 1), lineString, true);
    const facets = listFacets(builder.claimPolyface());
    // Five points give four segments, hence four triangles for each of the two fans.
    expect(facets.length).toBe(8);
    // Facet 4 opens the reversed fan. Both fans add their own points, and only merging on claim
    // lets their indices be compared.
    expect(facets[4]).toEqual([facets[0][0], facets[0][2], facets[0][1]]);
  });

  test("copies another mesh, moved and turned over, with its normals", () => {
    const options = createOptions("needNormals");
    const source = PolyfaceBuilderBase.create(options);
    source.addQuadFacet(pointsFromText("0,0 1,0 1,1 0,1"));
    const builder = PolyfaceBuilderBase.create(options);
    builder.addIndexedPolyface(source.claimPolyface(), true, Transform.createTranslationXYZ(0, 0, 5));
    const visitor = builder.claimPolyface().createVisitor();
    visitor.moveToNextFacet();
    // toEqual tells 0 from -0, so the turned normal must also have plain zeros in x and y.
    expect(visitor.getNormal(0)?.toArray()).toEqual([0, 0, -1]);
    // The stored normal and the order of the corners are turned separately, so the winding is
    // checked on its own.
    const normal = PolygonOps.areaNormal(visitor.point.getPoint3dArray());
    expect(normal.isAlmostEqual(Vector3d.create(0, 0, -1))).toBe(true);
    expect(visitor.point.getZAtUncheckedPointIndex(0)).toBe(5);
  });

  test("finds the corners of an edge in its facet", () => {
    const builder = PolyfaceBuilderBase.create();
    builder.addPolygon(pointsFromText("0,0 1,0 1,1 0,1"));
    // The results are places in the index array, not vertices, and the search reads the builder's
    // current mesh, so it comes before any claim. Vertex 7 is in no corner of facet 0, which gives
    // undefined.
    expect(builder.getEdgeIndices(new SortableEdge(3, 0, 0))).toEqual({ edgeIndexA: 3, edgeIndexB: 0 });
    expect(builder.getEdgeIndices(new SortableEdge(7, 0, 0))).toBeUndefined();
  });

  test("triangulates a polygon anywhere in space, and points by their highest", () => {
    const matrix = Matrix3d.createRotationAroundVector(Vector3d.create(1, 2, 3), Angle.createDegrees(77));
    const place = Transform.createOriginAndMatrix(Point3d.create(5, 6, 7), matrix);
    // The corner at 1,1 points inwards, so the polygon is not convex, and it runs clockwise in its
    // own plane before it is turned and moved.
    const polygon = place.multiplyPoint3dArray(pointsFromText("0,0 0,4 1,1 4,0"));
    const mesh = PolyfaceBuilderBase.polygonToTriangulatedPolyface(polygon);
    const visitor = mesh?.createVisitor();
    let areaNormal = Vector3d.create();
    while (visitor?.moveToNextFacet()) {
      areaNormal = areaNormal.plus(PolygonOps.areaNormal(visitor.point.getPoint3dArray()));
    }
    // Area normals add up as vectors, so the sum matches only if the triangles keep the polygon's
    // side as well as its size.
    expect(areaNormal.isAlmostEqual(PolygonOps.areaNormal(polygon))).toBe(true);
    // Four points, not six: the two triangles share the ends of their diagonal even though this
    // mesh is claimed without merging.
    expect([mesh?.facetCount, mesh?.data.pointCount]).toEqual([2, 4]);

    // Three points lie above each other at 2,2. Only the one at height 9 stays, which leaves five
    // points and four triangles around the middle, all using one upward normal.
    const points = pointsFromText("0,0,1 4,0,1 4,4,1 0,4,1 2,2,1 2,2,9 2,2,3");
    const terrain = PolyfaceBuilderBase.pointsToTriangulatedPolyface(
      points,
      createOptions("needNormals", "needParams"),
    );
    expect([terrain?.facetCount, terrain?.range().high.z, terrain?.data.normalCount]).toEqual([4, 9, 1]);
    expect(PolyfaceBuilderBase.pointsToTriangulatedPolyface(pointsFromText("0,0 1,1 2,2"))).toBeUndefined();
  });
});
