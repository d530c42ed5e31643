/*
 * Checks mesh clipping mostly by properties that do not depend on where a cut falls: the volumes
 * of both parts add up to the whole, covered parts have no boundary edges, and uncovered parts are
 * open along the cut alone. Random clippers come from seeded generators in the coordinates of the
 * box that the bodies share, and move with the mesh when a placement applies. Smaller tests on a
 * unit cube and a flat sheet pin areas, volumes and facet counts. The meshes are built once and
 * reused, so clipping must leave its input unchanged.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { ClipMaskXYZRangePlanes, ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ConvexClipPlaneSet } from "#geometry/clip/ConvexClipPlaneSet.ts";
import { UnionOfConvexClipPlaneSets } from "#geometry/clip/UnionOfConvexClipPlaneSets.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { SweepContour } from "#geometry/solids/SweepContour.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { ClippedPolyfaceBuilders } from "./ClippedPolyfaceBuilders.ts";
import type { IndexedPolyface } from "./IndexedPolyface.ts";
import { PolyfaceBuilderBase } from "./PolyfaceBuilderBase.ts";
import { type MeshClipper, PolyfaceClip } from "./PolyfaceClip.ts";
import { PolyfaceQuery } from "./PolyfaceQuery.ts";

/** The surface of cells of a grid: a closed mesh with inlets, tunnels and coplanar facets. */
function createCells(size: number, isFilled: (x: number, y: number, z: number) => boolean): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  // Cells beyond the grid count as empty, so a filled cell at the border gets a facet there and
  // the surface closes.
  const has = (x: number, y: number, z: number) => [x, y, z].every((i) => i >= 0 && i < size) && isFilled(x, y, z);
  const axes = [Point3d.create(1, 0, 0), Point3d.create(0, 1, 0), Point3d.create(0, 0, 1)];
  for (let x = 0; x < size; x++) {
    for (let y = 0; y < size; y++) {
      for (let z = 0; z < size; z++) {
        if (!has(x, y, z)) continue;
        axes.forEach((axis, i) => {
          const [u, v] = [axes[(i + 1) % 3], axes[(i + 2) % 3]];
          const low = Point3d.create(x, y, z);
          const add = (origin: Point3d, ...sides: [XYAndZ, XYAndZ]) => {
            const [side0, side1] = sides;
            builder.addPolygon([origin, origin.plus(side0), origin.plus(side0).plus(side1), origin.plus(side1)]);
          };
          // A facet arises just where a filled cell meets an empty one. Since u cross v points
          // along the axis, the order u, v faces outward on the high side, and v, u does so on the
          // low side. For the x axis of cell 0,0,0 the high facet is 1,0,0 1,1,0 1,1,1 1,0,1 with
          // its normal along +x. Mixed orientations would spoil the signed volumes and the edge
          // pairing.
          if (!has(x + axis.x, y + axis.y, z + axis.z)) add(low.plus(axis), u, v);
          if (!has(x - axis.x, y - axis.y, z - axis.z)) add(low, v, u);
        });
      }
    }
  }
  return builder.claimPolyface();
}

function createSphere(count: number): IndexedPolyface {
  const builder = PolyfaceBuilderBase.create();
  const createPoint = (i: number, j: number) => {
    const [u, v] = [(2 * Math.PI * i) / count, (Math.PI * j) / count];
    // A radius of 2 around 2,2,2 fills the box, with v running from the pole at z = 0 to the one
    // at z = 4. At a pole all i give the same point, so the quads there have two corners that
    // coincide. The seam at i = count repeats i = 0 only up to rounding, so the surface closes
    // only if the builder merges nearly equal points.
    return Point3d.create(2 + 2 * Math.sin(v) * Math.cos(u), 2 + 2 * Math.sin(v) * Math.sin(u), 2 - 2 * Math.cos(v));
  };
  for (let i = 0; i < count; i++) {
    for (let j = 0; j < count; j++) {
      const corners: [number, number][] = [
        [i, j],
        [i + 1, j],
        [i + 1, j + 1],
        [i, j + 1],
      ];
      builder.addQuadFacet(corners.map(([a, b]) => createPoint(a, b)));
    }
  }
  return builder.claimPolyface();
}

/** Everything is in the box from 0 to 4. */
const bodies: [string, IndexedPolyface][] = [
  ["a cube", createCells(4, () => true)],
  ["stairs", createCells(4, (x, _, z) => z <= x)],
  ["a body with a tunnel", createCells(4, (x, y) => x % 3 === 0 || y % 3 === 0)],
  ["a hollow body", createCells(4, (...cell) => cell.some((i) => i % 3 === 0))],
  ["a sphere", createSphere(12)],
];

/**
 * The first placement shrinks the box to 0.004, where fixed tolerances weigh most. The last one is
 * a rotation, as 0.6² + 0.8² = 1, so sizes stay the same while coordinates in the millions leave
 * fewer digits for fractions.
 */
const placements: [string, Transform][] = [
  ["1 mm", Transform.createRowValues(0.001, 0, 0, 0, 0, 0.001, 0, 0, 0, 0, 0.001, 0)],
  ["1 m", Transform.createIdentity()],
  ["far away", Transform.createRowValues(0.6, -0.8, 0, 1e6, 0.8, 0.6, 0, 2e6, 0, 0, 1, 100)],
];

function clip(mesh: IndexedPolyface, clipper: MeshClipper, buildClosureFaces = true): IndexedPolyface[] {
  const builders = ClippedPolyfaceBuilders.create(true, true, buildClosureFaces);
  PolyfaceClip.clipPolyfaceInsideOutside(mesh, clipper, builders);
  // The inside part comes first, the outside part second. A side that received nothing becomes an
  // empty mesh, so callers can add up volumes and list edges without a special case.
  return ([0, 1] as const).map((side) => builders.claimPolyface(side) ?? PolyfaceBuilderBase.create().claimPolyface());
}

/** Planes in all directions, some along facets and through vertices. */
function randomPlane(random: SeededRandom): ClipPlane {
  const pick = () => (random.next() < 0.5 ? random.integer(0, 4) : random.between(0.2, 3.8));
  // Each component is zero at least 40 % of the time, which makes planes parallel to an axis
  // frequent.
  const direction = () =>
    random.next() < 0.4 ? 0 : random.next() < 0.5 ? random.integer(-1, 1) : random.between(-1, 1);
  const normal = Vector3d.create(direction(), direction(), direction());
  const plane = ClipPlane.createNormalAndPoint(normal, Point3d.create(pick(), pick(), pick()));
  // All three components can be zero, with a chance of at least 0.4³ = 6.4 %, and such a normal
  // defines no plane. Drawing again keeps the result dependent on the seed alone.
  return plane ?? randomPlane(random);
}

const clippers: [string, (random: SeededRandom) => MeshClipper][] = [
  ["planes", randomPlane],
  ["convex sets", (random) => ConvexClipPlaneSet.createPlanes([0, 1, 2].map(() => randomPlane(random)))],
  [
    "unions of sets that overlap",
    (random) =>
      UnionOfConvexClipPlaneSets.createConvexSets(
        [0, 1, 2].map(() => ConvexClipPlaneSet.createPlanes([randomPlane(random), randomPlane(random)])),
      ),
  ],
  [
    "shapes",
    (random) => {
      // The outline is an arrowhead that turns inward at 1,1, so one convex set cannot describe
      // it. Each corner moves on its own, by less than 1 in x and by a whole step in y, which
      // varies the shape as well as its place.
      const points = pointsFromText("0,0 3,1 1,1 1,3").map((p) => p.plusXYZ(random.next(), random.integer(0, 1)));
      const shape = ClipShape.createShape(points, random.next(), random.integer(2, 3), undefined, random.next() < 0.5);
      return shape?.fetchClipPlanesRef() ?? randomPlane(random);
    },
  ],
];

describe.each(placements)("parts of closed meshes are closed and make up the whole: %s", (_, placement) => {
  test.each(clippers)("cut by %s", (_, createClipper) => {
    // A fresh generator with a fixed seed gives a kind of clipper the same sequence in all
    // placements, so a failure in one of them can be compared with the same cut in another.
    const random = seededRandom(11);
    for (const [name, body] of bodies) {
      const mesh = body.cloneTransformed(placement) ?? body;
      const volume = PolyfaceQuery.sumTetrahedralVolumes(mesh);
      expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(mesh) || name === "a body with a tunnel").toBe(true);
      for (let i = 0; i < 40; i++) {
        const clipper = createClipper(random);
        // The clipper was drawn in the box from 0 to 4 and has to follow the mesh, or it would
        // miss the small and the distant bodies.
        clipper.transformInPlace(placement);
        const parts = clip(mesh, clipper);
        // Both parts are measured from the same point on the mesh. Tetrahedra reaching to a
        // distant origin would be huge, and their sum would lose the digits that matter here.
        const volumes = parts.map((part) => PolyfaceQuery.sumTetrahedralVolumes(part, mesh.data.getPoint(0)));
        const message = `${name} ${i} ${volumes.map((v) => v / volume)} ${JSON.stringify(clipper.toJSON())}`;
        // Compares ratios because the volumes differ widely by placement: the cube has 64 at full
        // size but 6.4e-8 at the small one, where an absolute tolerance of 1e-3 would accept
        // anything.
        expect(Math.abs((volumes[0] + volumes[1]) / volume - 1), message).toBeLessThan(1e-3);
        // The sum alone would accept parts of -0.2 and 1.2, as covers facing the wrong way can
        // produce.
        expect(Math.min(...volumes) / volume, message).toBeGreaterThan(-1e-3);
        for (const part of parts) {
          // A missing facet whose plane passes through the reference point changes no volume, so
          // gaps are also looked for as edges without a partner.
          const open: string[] = [];
          PolyfaceQuery.announceBoundaryEdges(part, (a, b) => open.push(JSON.stringify([a, b])), true, false, false);
          expect(open, message).toEqual([]);
        }
      }
    }
  });
});

test.each([1, 3, 12])("what is inside %i planes is open only where it is cut", (planeCount) => {
  const random = seededRandom(planeCount);
  for (const [name, body] of bodies) {
    for (let i = 0; i < 40; i++) {
      const planes = Array.from({ length: planeCount }, () => randomPlane(random));
      const set = ConvexClipPlaneSet.createPlanes(
        planes.map((plane) => (plane.isPointOnOrInside(Point3d.create(1.9, 2.1, 2.2)) ? plane : plane.cloneNegated())),
      );
      // Alternates between the mesh and a visitor over it, since the method accepts both.
      const inside = PolyfaceClip.clipPolyface(i % 2 === 0 ? body : body.createVisitor(), set) ?? body;
      const message = `${name} ${i} ${JSON.stringify(set.toJSON())}`;
      // Equal areas show that this call adds no covers and loses no facets, because the other side
      // is clipped with covers turned off.
      expect(PolyfaceQuery.sumFacetAreas(inside), message).toBeCloseTo(
        PolyfaceQuery.sumFacetAreas(clip(body, set, false)[0]),
        4,
      );
      // Both ends must lie on the same plane. An edge whose ends touch two different planes may
      // run through the middle of the surface and would reveal a crack.
      const isOnPlane = (a: Point3d, b: Point3d) =>
        set.planes.some((plane) => plane.isPointOn(a) && plane.isPointOn(b));
      const open: Point3d[][] = [];
      PolyfaceQuery.announceBoundaryEdges(inside, (a, b) => open.push([a, b]), true, false, false);
      expect(
        open.filter(([a, b]) => !isOnPlane(a, b)),
        message,
      ).toEqual([]);
    }
  }
});

describe("PolyfaceClip", () => {
  const cube = createCells(1, () => true);
  const middle = new ClipPlane(Vector3d.unitZ(), 0.5);

  test("closes both halves of a cube, and leaves them open on request and on interior planes", () => {
    for (const insideClip of [true, false]) {
      const half = PolyfaceClip.clipPolyfaceClipPlane(cube, middle, insideClip, true);
      expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(half)).toBe(true);
      expect(PolyfaceQuery.sumTetrahedralVolumes(half)).toBeCloseTo(0.5);
      // One full face, the cover of area 1 and four half sides of 0.5 make 4. Without the cover 3
      // remain.
      expect(PolyfaceQuery.sumFacetAreas(half)).toBeCloseTo(4);
      const open = PolyfaceClip.clipPolyfaceClipPlane(cube, middle, insideClip);
      expect(PolyfaceQuery.sumFacetAreas(open)).toBeCloseTo(3);
    }
    const box = ConvexClipPlaneSet.createXYBox(0, 0, 0.5, 1);
    // Covers are requested here, yet the area stays at 3: the face at x = 0 has 1 and the four cut
    // faces 0.5 each. A cover at x = 0.5 would raise it to 4.
    expect(PolyfaceQuery.sumFacetAreas(clip(cube, box)[0])).toBeCloseTo(3);
    expect(PolyfaceQuery.sumFacetAreas(PolyfaceClip.clipPolyface(cube, box) ?? cube)).toBeCloseTo(3);
  });

  test("facets outside a set stay whole", () => {
    // Overlaps the cube in the octant from 0.5 to 1, so the faces at x = 0, y = 0 and z = 0 lie
    // wholly outside. Cutting by one plane after another without rejoining would split them, for
    // example the face z = 0 along x = 0.5.
    const corner = ConvexClipPlaneSet.createRange3dPlanes(
      Range3d.create(Point3d.create(0.5, 0.5, 0.5), Point3d.create(9, 9, 9)),
    );
    const [inside, outside] = clip(cube, corner);
    expect(PolyfaceQuery.sumTetrahedralVolumes(inside)).toBeCloseTo(1 / 8);
    const areas: number[] = [];
    const visitor = outside.createVisitor();
    while (visitor.moveToNextFacet()) areas.push(PolygonOps.areaNormal(visitor.point).magnitude());
    expect(areas.filter((area) => Math.abs(area - 1) < 1e-9)).toHaveLength(3);
  });

  test("covers cuts for facets that the caller has cut", () => {
    const corner = ConvexClipPlaneSet.createRange3dPlanes(
      Range3d.create(Point3d.create(-1, -1, -1), Point3d.create(0.5, 0.5, 9)),
    );
    // The rectangle coincides with the cross section of the cube at x = 0.5, where the set below
    // cuts it. It is passed without a clipper, so it has to fit the cut by itself.
    const contour = SweepContour.createForPolygon(pointsFromText("0.5,0,0 0.5,1,0 0.5,1,1 0.5,0,1"), Vector3d.unitX());
    const half = ConvexClipPlaneSet.createXYBox(-1, -1, 0.5, 1);
    const covers: [string, ConvexClipPlaneSet, (builders: ClippedPolyfaceBuilders) => void][] = [
      ["a convex set", corner, (builders) => PolyfaceClip.buildClosureFacesForConvexSet(cube, corner, builders)],
      [
        "a plane",
        ConvexClipPlaneSet.createPlanes([middle]),
        (builders) => PolyfaceClip.buildClosureFacesForPlane(cube, middle, builders),
      ],
      ["a contour", half, (builders) => contour && PolyfaceClip.addClippedContour(contour, undefined, builders)],
    ];
    for (const [name, set, addCovers] of covers) {
      const builders = ClippedPolyfaceBuilders.create(true, true);
      PolyfaceClip.clipPolyfaceInsideOutside(cube, set, builders);
      // The covers go into the builders that already hold the cut facets, and before the parts are
      // claimed, so that both end up in the same two meshes.
      addCovers(builders);
      const volumes = ([0, 1] as const).map((side) => {
        // If a side were missing, the whole cube would take its place and fail the volume check,
        // since its volume of 1 matches none of the expected values.
        const part = builders.claimPolyface(side) ?? cube;
        expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(part), name).toBe(true);
        return PolyfaceQuery.sumTetrahedralVolumes(part);
      });
      expect(volumes, name).toEqual([
        expect.closeTo(set === corner ? 0.25 : 0.5),
        expect.closeTo(set === corner ? 0.75 : 0.5),
      ]);
    }
  });

  test("closes meshes whose facets share no points", () => {
    const builder = PolyfaceBuilderBase.create();
    const visitor = cube.createVisitor();
    while (visitor.moveToNextFacet()) builder.addPolygonGrowableXYZArray(visitor.point);
    const loose = builder.claimPolyface(false);
    // Makes sure that the premise holds: six facets with four corners of their own give 24 points,
    // where shared corners would leave 8.
    expect(loose.data.pointCount).toBe(24);
    const half = PolyfaceClip.clipPolyfaceClipPlane(loose, middle, true, true);
    expect(PolyfaceQuery.isPolyfaceClosedByEdgePairing(half)).toBe(true);
  });

  test.each([
    ["through the middle", 0.5, 1],
    ["along the top", 1, 1],
    ["along the bottom", 0, 1],
    ["above", 2, 0],
  ])("sections a cube of triangles %s", (_, z, count) => {
    const builder = PolyfaceBuilderBase.create();
    const visitor = cube.createVisitor();
    while (visitor.moveToNextFacet()) {
      const [a, b, c, d] = visitor.point.getPoint3dArray();
      // The diagonal from a to c splits each face. In the middle section it breaks every side into
      // two segments that have to be joined, and at the top and bottom it lies in the plane
      // itself.
      builder.addTriangleFacet([a, b, c]);
      builder.addTriangleFacet([a, c, d]);
    }
    const chains = PolyfaceClip.sectionPolyfaceClipPlane(builder.claimPolyface(), new ClipPlane(Vector3d.unitZ(), z));
    expect(chains).toHaveLength(count);
    for (const chain of chains) {
      // The perimeter of the unit square. A diagonal included by mistake would add about 1.41.
      expect(chain.curveLength()).toBeCloseTo(4);
      expect(chain.isPhysicallyClosedCurve()).toBe(true);
    }
  });

  test("unites the pieces of a facet", () => {
    // The last argument inverts the block, so the inside is the sheet without its central square,
    // 16 - 4 = 12, and the outside is the square of 4. The mask limits x and y alone, which is why
    // a sheet at z = 5 is cut.
    const shape = ClipShape.createBlock(
      Range3d.create(Point3d.create(1, 1), Point3d.create(3, 3)),
      ClipMaskXYZRangePlanes.XAndY,
      true,
    );
    const sheet = PolyfaceBuilderBase.create();
    sheet.addPolygon(pointsFromText("0,0,5 4,0,5 4,4,5 0,4,5"));
    const mesh = sheet.claimPolyface();
    const planes = shape.fetchClipPlanesRef();
    if (!planes) throw new Error("no planes");
    // The selection changes how the ring around the hole is divided: 1 has to unite it into at
    // most 4 facets, while 0 may leave up to 8.
    for (const [outputSelect, isFewer] of [
      [0, false],
      [1, true],
    ] as const) {
      const builders = ClippedPolyfaceBuilders.create(true, true);
      PolyfaceClip.clipPolyfaceInsideOutside(mesh, planes, builders, outputSelect);
      const parts = ([0, 1] as const).map((side) => builders.claimPolyface(side) ?? mesh);
      expect(parts.map((part) => PolyfaceQuery.sumFacetAreas(part))).toEqual([expect.closeTo(12), expect.closeTo(4)]);
      expect(parts[0].facetCount).toBeLessThanOrEqual(isFewer ? 4 : 8);
      expect(parts[1].facetCount).toBe(1);
    }
    const builder = PolyfaceBuilderBase.create();
    // The squares share a strip of 1 × 2, so the union is a 3 × 2 rectangle: 4 + 4 - 2 = 6.
    // Counting the strip twice would give 8.
    const squares = ["0,0 2,0 2,2 0,2", "1,0 3,0 3,2 1,2"].map((text) => GrowableXYZArray.create(pointsFromText(text)));
    PolyfaceClip.cleanupAndAddRegion(builder, squares);
    const united = builder.claimPolyface();
    expect([united.facetCount, PolyfaceQuery.sumFacetAreas(united)]).toEqual([1, expect.closeTo(6)]);
  });
});
