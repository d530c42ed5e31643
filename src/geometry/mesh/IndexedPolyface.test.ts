/*
 * Builds tiny meshes by hand and checks how facets are added, rejected, turned over, transformed
 * and read by visitors, then how a walker steps between them. Each test makes its own mesh,
 * because the calls change it in place, and compares with a clone or with literal arrays. Several
 * tests share one strip whose facets start at places 0, 4 and 8 of the index arrays and end at 11,
 * so bare numbers there are often such places.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { AuxChannel, AuxChannelData, AuxChannelDataType } from "./AuxChannel.ts";
import { IndexedPolyface } from "./IndexedPolyface.ts";
import { IndexedPolyfaceWalker } from "./IndexedPolyfaceWalker.ts";
import { PolyfaceAuxData } from "./PolyfaceAuxData.ts";

/** Facets by the indices of their corners. */
function createMesh(points: string, ...facets: number[][]): IndexedPolyface {
  const mesh = IndexedPolyface.create();
  for (const point of pointsFromText(points)) mesh.addPoint(point);
  for (const facet of facets) {
    // Visibility alternates within each facet, starting with a drawn edge, so that a flag moved to
    // the wrong corner shows up.
    facet.forEach((index, i) => {
      mesh.addPointIndex(index, i % 2 === 0);
    });
    expect(mesh.terminateFacet()).toBeUndefined();
  }
  return mesh;
}

/** A strip of two quads with a triangle at its end. */
function createStrip(): IndexedPolyface {
  // The quads share the edge between points 1 and 4, at places 1 and 7; the triangle meets the
  // second quad between 2 and 5, at places 5 and 10. The other edges have one facet.
  return createMesh("0,0 1,0 2,0 0,1 1,1 2,1 3,1", [0, 1, 4, 3], [1, 2, 5, 4], [2, 6, 5]);
}

describe("IndexedPolyface", () => {
  test.each([
    ["two corners", [0, 1], "Less than 3 indices in the last facet"],
    ["an unknown point", [0, 1, 9], "Index 9 in the last facet, but there are 7 points"],
  ])("rejects a facet with %s and forgets it", (_, facet, message) => {
    const mesh = createStrip();
    const before = mesh.clone();
    for (const index of facet) mesh.addPointIndex(index);
    // The messages must match exactly: three corners with a bad index give only the index message,
    // because the length is sufficient.
    expect(mesh.terminateFacet()).toEqual([message]);
    expect(mesh.isAlmostEqual(before)).toBe(true);
  });

  test("finds prior points, normals and parameters only where it is told to look", () => {
    const mesh = IndexedPolyface.create();
    const [a, b, near] = pointsFromText("1,0 0,1 0.0000001,1");
    // Without a prior index even an equal point is added again. Index 7 doesn't exist yet, so it
    // can't match and `b` becomes point 2.
    expect([mesh.addPoint(a), mesh.addPoint(a), mesh.addPoint(a, 1), mesh.addPoint(b, 7)]).toEqual([0, 1, 1, 2]);
    // `near` isn't normal 0, but giving a prior index also allows the last normal, and 1 is within
    // tolerance. Without one, nothing is compared.
    expect([mesh.addNormal(a), mesh.addNormal(b), mesh.addNormal(near, 0), mesh.addNormal(near)]).toEqual([0, 1, 1, 2]);
    expect([mesh.addParamUV(1, 2), mesh.addParamUV(1, 3), mesh.addParamUV(1, 2, 1, 0)]).toEqual([0, 1, 0]);
  });

  test("turns facets over with their edges, mates and values", () => {
    const mesh = createStrip();
    IndexedPolyfaceWalker.buildEdgeMateIndices(mesh);
    mesh.data.auxData = new PolyfaceAuxData([], mesh.data.pointIndex.slice());
    const before = mesh.clone();
    mesh.reverseIndices();
    // The first corner of each facet stays in front, which is why a second reversal restores the
    // mesh exactly.
    expect(mesh.data.pointIndex).toEqual([0, 3, 4, 1, 1, 4, 5, 2, 2, 5, 6]);
    // A flag belongs to an edge, not to its corner: the edge from 0 to 3 takes the flag that the
    // one from 3 to 0 had at place 3.
    expect(mesh.data.edgeVisible).toEqual([false, true, false, true, false, true, false, true, true, false, true]);
    expect(mesh.data.auxData.indices).toEqual(mesh.data.pointIndex);
    const kept = mesh.data.edgeMateIndex;
    IndexedPolyfaceWalker.buildEdgeMateIndices(mesh);
    expect(mesh.data.edgeMateIndex).toEqual(kept);
    mesh.reverseIndices();
    expect(mesh.isAlmostEqual(before)).toBe(true);
  });

  test("keeps normals outside and at right angles under any transform that has an inverse", () => {
    const mesh = createMesh("0,0,0 1,0,1 0,1,0", [0, 1, 2]);
    // The facet has already ended, so these indices aren't checked; one for each corner is needed
    // to match the point indices.
    for (let i = 0; i < 3; i++) mesh.addNormalIndex(mesh.addNormalXYZ(-Math.SQRT1_2, 0, Math.SQRT1_2));
    mesh.data.auxData = new PolyfaceAuxData(
      [new AuxChannel([new AuxChannelData(0, [3])], AuxChannelDataType.Distance)],
      [0, 0, 0],
    );
    const mirror = Transform.createFixedPointAndMatrix(Point3d.create(1, 2, 3), Matrix3d.createScale(-2, 4, 8));
    expect(mesh.tryTransformInPlace(mirror)).toBe(true);
    const visitor = mesh.createVisitor();
    visitor.moveToNextFacet();
    // The determinant is negative, so the corners are now read as 0, 2, 1. Their cross product is
    // (32, 0, 8), along the normal (4, 0, 1) that the inverse transpose gives; in the old order it
    // would point the opposite way.
    const normal = visitor.point.crossProductIndexIndexIndex(0, 1, 2)?.normalize();
    expect(normal?.isAlmostEqual(visitor.getNormal(0) ?? Point3d.create())).toBe(true);
    // The determinant is -64, and a distance grows by the cube root of its size: 3 * 4 = 12.
    expect(mesh.data.auxData.channels[0].data[0].values[0]).toBeCloseTo(12);
    expect(mesh.tryTransformInPlace(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(1, 1, 0)))).toBe(
      false,
    );
  });

  test("makes a face of the facets since the last one, with its size in metres", () => {
    const mesh = createMesh("0,0 3,0 3,2 0,2 9,0 9,2");
    for (const facet of [
      [0, 1, 2, 3],
      [1, 4, 5, 2],
    ]) {
      for (const index of facet) {
        mesh.addPointIndex(index);
        const point = mesh.data.getPoint(index) ?? Point3d.create();
        // The parameters are stretched differently in u and v, so that distances can't be mistaken
        // for them. In the second facet u runs from 1/3 to 1 over 6 metres, and v from 0 to 10
        // over 2.
        mesh.addParamIndex(mesh.addParamUV(point.x / 9, 5 * point.y));
      }
      expect(mesh.terminateFacet()).toBeUndefined();
    }
    // The first call stops before facet 1, the second takes the rest, and the third finds no facet
    // without a face.
    expect([mesh.setNewFaceData(1), mesh.setNewFaceData(), mesh.setNewFaceData()]).toEqual([true, true, false]);
    const visitor = mesh.createVisitor(1);
    visitor.moveToReadIndex(1);
    expect(visitor.tryGetDistanceParameter(2)).toMatchObject({ x: expect.closeTo(6), y: expect.closeTo(2) });
    expect(visitor.tryGetNormalizedParameter(2)).toMatchObject({ x: expect.closeTo(1), y: 1 });
    // Place 4 is the repeated first corner, which has no parameter of its own here.
    expect(visitor.tryGetDistanceParameter(4)).toBeUndefined();
  });
});

describe("IndexedPolyfaceVisitor", () => {
  test("reads facets with repeated first corners, all or some", () => {
    const mesh = createStrip();
    const visitor = mesh.createVisitor(1);
    const facets: number[][] = [];
    while (visitor.moveToNextFacet()) facets.push(visitor.pointIndex.slice());
    expect(facets).toEqual([
      [0, 1, 4, 3, 0],
      [1, 2, 5, 4, 1],
      [2, 6, 5, 2],
    ]);
    visitor.setNumWrap(0);
    // The entries are evaluated in order, so the count shows that a failed move leaves the
    // triangle loaded.
    expect([visitor.moveToReadIndex(2), visitor.moveToReadIndex(3), visitor.pointCount]).toEqual([true, false, 3]);

    // Index 7 is no facet and is passed over; the others keep the order given.
    const subset = visitor.createSubsetVisitor([2, 7, 0]);
    const indices: number[] = [];
    while (subset.moveToNextFacet()) indices.push(subset.currentReadIndex());
    expect(indices).toEqual([2, 0]);
  });

  test("builds facets from corners of others, and reads its own again afterwards", () => {
    const mesh = createStrip();
    const source = mesh.createVisitor();
    source.moveToNextFacet();
    const target = mesh.createVisitor();
    target.moveToNextFacet();
    target.clearArrays();
    target.pushDataFrom(source, 3);
    target.pushInterpolatedDataFrom(source, 2, 0.25, 1);
    target.pushInterpolatedDataFrom(source, 0, 0.5, 3);
    target.pushInterpolatedDataFrom(source, 0, 0.5, 2);
    expect(target.point.getPoint3dArray()).toEqual(pointsFromText("0,1 1,0.75 0,0.5 0.5,0.5"));
    // Corners 0 and 2 of the source start drawn edges, but the new points lie on its hidden edges
    // or on the diagonal.
    expect(target.edgeVisible).toEqual([false, false, false, false]);
    // The target already stands at facet 0, so this must read the facet again instead of keeping
    // the built corners.
    target.moveToReadIndex(0);
    expect(target.point.getPoint3dArray()).toEqual(source.point.getPoint3dArray());
  });
});

test("IndexedPolyfaceWalker walks around facets and vertices, and off the boundary", () => {
  const mesh = createStrip();
  IndexedPolyfaceWalker.buildEdgeMateIndices(mesh);
  // Place 4 + 3 = 7, the edge from point 4 to 1. Its mate is place 1, and the next place wraps to
  // 4.
  const start = IndexedPolyfaceWalker.createAtFacetIndex(mesh, 1, 3);
  expect(start.edgeMate().facetIndex).toBe(0);
  expect(start.nextAroundFacet().edgeIndex).toBe(4);
  expect(start.nextAroundFacet().previousAroundFacet().edgeIndex).toBe(start.edgeIndex);
  // Point 4 is on the boundary, so this direction runs out; stepping on from an undefined walker
  // must not throw.
  expect(start.nextAroundVertex().nextAroundVertex().isUndefined).toBe(true);
  expect(start.previousAroundVertex().edgeIndex).toBe(2);
  // A triangle has no corner 3, so the walker is undefined from the start.
  expect(IndexedPolyfaceWalker.createAtFacetIndex(mesh, 2, 3).nextAroundFacet().isUndefined).toBe(true);
});
