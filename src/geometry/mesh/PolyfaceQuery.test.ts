/*
 * Exercises `PolyfaceQuery` on small meshes whose measures, edges and facets can be worked out by
 * hand. Three local builders supply the input: an ellipsoid from a grid of directions, a box of 3
 * by 2 by 5, and sheets written as text. The tests go from measures over edges and facets to
 * offsets, and mostly compare counts, areas and volumes with formulas. Signed volume also serves
 * as the check for orientation, as it is positive only when the facets face outwards. Several
 * tests change their mesh in place, so the order of calls within them matters.
 */
import { describe, expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import type { SortableEdgeCluster } from "./IndexedEdgeMatcher.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { IndexedPolyfaceWalker } from "./IndexedPolyfaceWalker.ts";
import { OffsetMeshOptions } from "./OffsetMeshOptions.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import { PolyfaceQuery } from "./PolyfaceQuery.ts";

/**
 * Lies away from the origin, so that results for the ellipsoids can't come out right just by
 * taking the origin as their middle.
 */
const center = Point3d.create(100, 200, 300);

/** A closed mesh around the centre: the grid of directions, stretched. */
function createEllipsoid(radii: Vector3d, count: number): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  const createPoint = (i: number, j: number) => {
    // `u` goes once around the z axis and `v` from the lower pole to the upper. At both poles the
    // sine of `v` vanishes, so a whole row of points falls together and the quads there have only
    // three distinct corners.
    const [u, v] = [(2 * Math.PI * i) / count, (Math.PI * j) / count];
    const [x, y, z] = [Math.sin(v) * Math.cos(u), Math.sin(v) * Math.sin(u), -Math.cos(v)];
    return center.plusXYZ(radii.x * x, radii.y * y, radii.z * z);
  };
  for (let i = 0; i < count; i++) {
    for (let j = 0; j < count; j++) {
      // The corners go around first and then up, which is counterclockwise seen from outside. That
      // makes the volume positive.
      builder.addQuadFacet([
        createPoint(i, j),
        createPoint(i + 1, j),
        createPoint(i + 1, j + 1),
        createPoint(i, j + 1),
      ]);
    }
  }
  return builder.claimPolyface();
}

function createBox(): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  // Bottom, top, then the four sides, each counterclockwise seen from outside. Tests rely on this
  // order when they name facets by index.
  for (const text of [
    "0,0,0 0,2,0 3,2,0 3,0,0",
    "0,0,5 3,0,5 3,2,5 0,2,5",
    "0,0,0 3,0,0 3,0,5 0,0,5",
    "3,0,0 3,2,0 3,2,5 3,0,5",
    "3,2,0 0,2,0 0,2,5 3,2,5",
    "0,2,0 0,0,0 0,0,5 0,2,5",
  ]) {
    builder.addPolygon(pointsFromText(text));
  }
  return builder.claimPolyface();
}

function createSheet(...facets: string[]): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  for (const text of facets) builder.addPolygon(pointsFromText(text));
  return builder.claimPolyface();
}

describe("measures", () => {
  test("of a box are those of the formulas, from any origin and from any side", () => {
    const box = createBox();
    expect(PolyfaceQuery.sumFacetAreas(box)).toBeCloseTo(2 * (6 + 15 + 10));
    // With a direction, areas count with the sign of the side they face: the top gives +6, the
    // bottom -6 and the sides nothing.
    expect(PolyfaceQuery.sumFacetAreas(box, Vector3d.create(0, 0, 9))).toBeCloseTo(0);
    for (const source of [box, box.createVisitor(1)]) {
      expect(PolyfaceQuery.sumTetrahedralVolumes(source)).toBeCloseTo(30);
      // For a closed mesh the tetrahedra outside the body cancel, so any apex must give the same
      // volume.
      expect(PolyfaceQuery.sumTetrahedralVolumes(source, Point3d.create(7, 8, 9))).toBeCloseTo(30);
    }
    const moments = PolyfaceQuery.computePrincipalVolumeMoments(box);
    expect(moments?.origin.isAlmostEqual(Point3d.create(1.5, 1, 2.5))).toBe(true);
    // The squared radius about an axis is the sum of the squares of the other two sides over 12,
    // such as (25 + 4) / 12 about x. Both lists are sorted because the order of the axes isn't
    // part of the check. `sort` compares numbers as text, which does no harm here as all three lie
    // between 1 and 2.
    const radii = [25 + 4, 25 + 9, 9 + 4].map((sum) => Math.sqrt(sum / 12)).sort();
    expect(moments?.radiusOfGyration.toArray().sort()).toEqual(radii.map((radius) => expect.closeTo(radius)));
    box.reverseIndices();
    expect(PolyfaceQuery.sumTetrahedralVolumes(box)).toBeCloseTo(-30);
  });

  test("of an ellipsoid come close to the formulas", () => {
    const ellipsoid = createEllipsoid(Vector3d.create(2, 3, 4), 60);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(ellipsoid)).toBe(true);
    // The volume is 4/3 π · 2 · 3 · 4 = 4π · 8. The flat facets come within half a percent of it.
    expect(PolyfaceQuery.sumTetrahedralVolumes(ellipsoid) / (4 * Math.PI * 8)).toBeCloseTo(1, 2);
    const { range, xSums } = PolyfaceQuery.collectRangeLengthData(ellipsoid);
    // There is one length per facet, 60 · 60, including those at the poles.
    expect([range.zLength(), xSums.count]).toEqual([expect.closeTo(8), 3600]);
  });
});

describe("edges", () => {
  // After the mesh come whether it is closed, whether it is manifold when a boundary is allowed,
  // and its number of boundary edges. The two quads of the sheet have 8 sides, of which 2 are the
  // shared edge, so 6 remain. Sides that run the same way don't pair, so the last two cases count
  // all 6 sides of their triangles.
  test.each<[string, IndexedPolyface, boolean, boolean, number]>([
    ["a closed box", createBox(), true, true, 0],
    ["no facet", createSheet(), true, true, 0],
    ["a sheet", createSheet("0,0 1,0 1,1 0,1", "1,0 2,0 2,1 1,1"), false, true, 6],
    ["a facet that is there twice", createSheet("0,0 1,0 1,1", "0,0 1,0 1,1"), false, false, 6],
    ["an edge used twice in one direction", createSheet("0,0 1,0 1,1", "1,0 1,1 2,0"), false, false, 6],
  ])("of %s", (_, mesh, isClosed, isManifold, boundaryCount) => {
    const matcherAnswers = [false, true].map((allow) => PolyfaceQuery.isPolyfaceManifold(mesh, allow));
    expect(matcherAnswers).toEqual([isClosed, isManifold]);
    // Asked again once the mesh has edge mates, the answer must stay the same.
    IndexedPolyfaceWalker.buildEdgeMateIndices(mesh);
    expect(PolyfaceQuery.isPolyfaceManifold(mesh)).toBe(isClosed);
    expect(PolyfaceQuery.boundaryEdges(mesh)?.children.length ?? 0).toBe(boundaryCount);
  });

  test("of a part of a closed mesh aren't closed", () => {
    const box = createBox();
    IndexedPolyfaceWalker.buildEdgeMateIndices(box);
    // The mates were built for the whole box, where each edge has a neighbour. The bottom and top
    // alone share no edge, so those mates must not make the part count as closed.
    const part = box.createVisitor().createSubsetVisitor([0, 1]);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(part)).toBe(false);
  });

  test("around what is seen of a box are one closed loop", () => {
    const box = createBox();
    // The first and last directions run along some of the facets, which are then neither front nor
    // back. Even so the silhouette must be a single chain.
    for (const eye of [Vector3d.create(0, 0, 1), Vector3d.create(1, 2, 3), Vector3d.create(-1, 2, 0)]) {
      const silhouette = PolyfaceQuery.collectSilhouetteEdges(box, eye);
      // One closed chain is a path when it isn't flat.
      if (!(silhouette instanceof Loop || silhouette instanceof Path)) throw new Error("no single chain");
      const front = PolyfaceQuery.boundaryOfVisibleSubset(box, 0, eye);
      expect(front?.sumLengths()).toBeCloseTo(silhouette.sumLengths());
    }
    // No component of this direction is zero, so no facet of the box is seen edge on and there is
    // nothing to bound.
    expect(PolyfaceQuery.boundaryOfVisibleSubset(box, 2, Vector3d.create(1, 2, 3))).toBeUndefined();
  });

  test("are hidden one by one or in clusters", () => {
    const box = createBox();
    const pairs: SortableEdgeCluster[] = [];
    PolyfaceQuery.createIndexedEdges(box).sortAndCollectClusters(pairs);
    PolyfaceQuery.setEdgeVisibility(box, pairs.slice(1), false);
    // Only the first edge stays visible, and it counts twice, once in each of its two facets.
    expect(box.data.edgeVisible.filter(Boolean).length).toBe(2);
    const { pointIndex } = box.data;
    // Facet 0 has corners 0 to 3, so corner 4 names a point of the top, where no edge of facet 0
    // can start.
    expect(PolyfaceQuery.getSingleEdgeVisibility(box, 0, pointIndex[4])).toBeUndefined();
  });
});

describe("facets", () => {
  test("become faces of a graph", () => {
    const graph = PolyfaceQuery.convertToHalfEdgeGraph(createEllipsoid(Vector3d.create(1, 1, 1), 9));
    // Euler's formula for a closed surface: vertices less edges plus faces is 2. Each edge has two
    // nodes, hence the half.
    expect(graph.countVertexLoops() - graph.countNodes() / 2 + graph.countFaceLoops()).toBe(2);
    expect(graph.allHalfEdges.some((node) => node.isMaskSet(HalfEdgeMask.EXTERIOR))).toBe(false);
    const sheet = PolyfaceQuery.convertToHalfEdgeGraph(createSheet("0,0 1,0 1,1 0,1", "1,0 2,0 2,1 1,1"));
    const outside = sheet.collectFaceLoops().filter((face) => face.isMaskSet(HalfEdgeMask.EXTERIOR));
    // The outer face runs around both quads, past the 6 edges that aren't shared.
    expect(outside.map((face) => face.countEdgesAroundFace())).toEqual([6]);
  });

  test("are copied in groups and by a filter, with their data", () => {
    const box = createBox();
    PolyfaceQuery.buildAverageNormals(box);
    const [part, empty] = PolyfaceQuery.clonePartitions(box, [[2, 0, 99], []]);
    // Index 99 names no facet and is passed over. The copy shares equal normals, so two flat
    // facets need just two, though the box itself has one per corner.
    expect([part.facetCount, part.data.normalCount, empty.facetCount]).toEqual([2, 2, 0]);
    const top = PolyfaceQuery.cloneFiltered(
      box,
      (visitor) => (visitor.normal?.getZAtUncheckedPointIndex(0) ?? 0) > 0.9,
    );
    expect([top.facetCount, top.range().low.z]).toEqual([1, 5]);
  });

  test("that are there twice are found, either way round", () => {
    const mesh = createSheet("0,0 1,0 1,1 0,1", "9,9 8,9 8,8", "0,1 1,1 1,0 0,0", "0,0 1,1 1,0 0,1");
    // Facet 2 is facet 0 backwards. Facet 3 has the same points but joins them crosswise, so it is
    // no duplicate.
    expect(PolyfaceQuery.collectDuplicateFacetIndices(mesh)).toEqual([[0, 2]]);
    // With the flag, facets without a duplicate are listed as well, as groups of one: 0 with 2,
    // then 1 and 3.
    expect(PolyfaceQuery.collectDuplicateFacetIndices(mesh, true).length).toBe(3);
  });

  test("are turned over until all agree, most of them not at all", () => {
    const random = seededRandom(2);
    const mesh = createEllipsoid(Vector3d.create(1, 2, 3), 12);
    const volume = PolyfaceQuery.sumTetrahedralVolumes(mesh);
    let count = 0;
    for (let facet = 0; facet < mesh.facetCount; facet++) {
      // Turns over about three facets in ten. They have to stay the minority, as the count matches
      // only if the fix turns back these and not the others.
      if (random.next() < 0.7) continue;
      mesh.reverseSingleFacet(facet);
      count++;
    }
    expect(PolyfaceQuery.fixFacetOrientation(mesh)).toBe(count);
    expect(PolyfaceQuery.sumTetrahedralVolumes(mesh)).toBeCloseTo(volume);
    expect(PolyfaceQuery.fixFacetOrientation(mesh)).toBe(0);
  });

  test("get normals that look smooth but for sharp edges", () => {
    const ball = createEllipsoid(Vector3d.create(5, 5, 5), 24);
    PolyfaceQuery.buildAverageNormals(ball);
    const visitor = ball.createVisitor();
    while (visitor.moveToNextFacet()) {
      for (let i = 0; i < visitor.pointCount; i++) {
        const radius = Vector3d.createStartEnd(center, visitor.point.getPoint3dAtUncheckedPointIndex(i));
        // Near the equator the plain normal of a facet is about 8.4 degrees off the radius at its
        // corners, from half steps of 7.5 and 3.75 degrees. Only averaged normals pass.
        expect(visitor.getNormal(i)?.angleTo(radius).degrees).toBeLessThan(8);
      }
    }
    const box = createBox();
    PolyfaceQuery.buildAverageNormals(box);
    // By default the right angles of the box stay sharp, so each of the 6 · 4 corners has its own
    // normal. With a limit of 90 degrees they are smoothed, and one normal per point is left.
    expect(box.data.normalCount).toBe(24);
    PolyfaceQuery.buildAverageNormals(box, Angle.createDegrees(90));
    expect(box.data.normalCount).toBe(8);
    const turned = box.cloneTransformed(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(1, 1, -1)));
    // A mirror image would have a volume of -30 if its facets weren't turned over as well.
    expect(turned && PolyfaceQuery.sumTetrahedralVolumes(turned)).toBeCloseTo(30);
  });
});

describe("offset", () => {
  // The numbers are distance, chamfer angle in degrees, facets and volume afterwards. Chamfers
  // give 6 sides, 12 edges and 8 corners, 26 facets in all.
  test.each<[string, IndexedPolyface, number, number | undefined, number, number]>([
    ["a box outwards", createBox(), 1, undefined, 6, 5 * 4 * 7],
    ["a box inwards", createBox(), -0.5, undefined, 6, 2 * 1 * 4],
    ["a box inwards, where no edge opens", createBox(), -0.5, 45, 6, 2 * 1 * 4],
    // Each of the 12 edges loses a quarter of a square prism less its half, each corner a cube less a triple wedge.
    ["a box with chamfers", createBox(), 1, 45, 26, 30 + 2 * 31 + 0.5 * 40 + 8 / 6],
  ])("moves the facets of %s", (_, mesh, distance, chamferDegrees, facetCount, volume) => {
    const options =
      chamferDegrees === undefined
        ? undefined
        : OffsetMeshOptions.create(undefined, Angle.createDegrees(chamferDegrees));
    const moved = PolyfaceQuery.cloneOffset(mesh, distance, options);
    expect(moved.facetCount).toBe(facetCount);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(moved)).toBe(true);
    expect(PolyfaceQuery.sumTetrahedralVolumes(moved)).toBeCloseTo(volume);
  });

  test("moves the top of a roof away from all its sides, though one of them is nearly level", () => {
    // The three sides share the apex at height 1. The second drops to its base over a run of 12.5,
    // the others over about 2.6.
    const roof = createSheet("0,-25,0 4,12.5,0 0,0,1", "4,12.5,0 -4,12.5,0 0,0,1", "-4,12.5,0 0,-25,0 0,0,1");
    const points = PolyfaceQuery.cloneOffset(roof, 1).data.point.getPoint3dArray();
    const [top] = points.sort((p, q) => q.z - p.z);
    const visitor = roof.createVisitor();
    while (visitor.moveToNextFacet()) {
      const normal = expectDefined(PolyfaceQuery.computeFacetUnitNormal(visitor, visitor.currentReadIndex()));
      // The old apex lies in the planes of all three sides, so this product is the distance of the
      // new apex from each plane.
      expect(normal.dotProductStartEnd(Point3d.create(0, 0, 1), top)).toBeCloseTo(1, 4);
    }
  });

  test("keeps a notched body and a round one closed, and a sheet open", () => {
    const notch = createSheet(
      "0,0,0 0,4,0 2,4,0 2,2,0 4,2,0 4,0,0",
      "0,0,1 4,0,1 4,2,1 2,2,1 2,4,1 0,4,1",
      "0,0,0 4,0,0 4,0,1 0,0,1",
      "4,0,0 4,2,0 4,2,1 4,0,1",
      "4,2,0 2,2,0 2,2,1 4,2,1",
      "2,2,0 2,4,0 2,4,1 2,2,1",
      "2,4,0 0,4,0 0,4,1 2,4,1",
      "0,4,0 0,0,0 0,0,1 0,4,1",
    );
    const moved = PolyfaceQuery.cloneOffset(notch, 0.5);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(moved)).toBe(true);
    // The outline grows to 5 by 5 and the height to 2, while both walls of the notch move by 0.5
    // like its open ends, so it stays 2 by 2.
    expect(PolyfaceQuery.sumTetrahedralVolumes(moved)).toBeCloseTo(2 * (25 - 4));

    const ball = createEllipsoid(Vector3d.create(5, 5, 5), 30);
    const larger = PolyfaceQuery.cloneOffset(ball, 1);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(larger)).toBe(true);
    expect(PolyfaceQuery.sumTetrahedralVolumes(larger) / PolyfaceQuery.sumTetrahedralVolumes(ball)).toBeCloseTo(
      1.728,
      1,
    );

    const sheet = PolyfaceQuery.cloneOffset(createSheet("0,0 1,0 1,1", "0,0 1,1 0,1"), 1);
    // The sheet moves up by 1 as a whole: its two triangles still share their diagonal, and no
    // walls are added.
    expect([sheet.facetCount, sheet.data.pointCount, sheet.range().low.z]).toEqual([2, 4, 1]);
  });
});
