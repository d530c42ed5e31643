/*
 * Checks built meshes by their area, their numbers of vertices and edges, and their split at the
 * colour limit. `buildMesh` sends facets through a polyface and its visitor to one builder, and
 * `getArea` and `countEdges` reduce the mesh to numbers that can be worked out by hand. The test
 * of the colour limit adds points to a `MeshBuilderMap` directly.
 */
import { describe, expect, test } from "vitest";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { createMeshEdges, MeshEdgeCreationOptions, MeshEdgeType } from "./createMeshEdges.ts";
import { DisplayParams, DisplayParamsType } from "./DisplayParams.ts";
import { type Mesh, MeshPrimitiveType } from "./Mesh.ts";
import { MeshBuilderMap } from "./MeshBuilder.ts";

type Corner = readonly [number, number, number];

/** @param isShown whether the edge that begins at a corner is visible */
function buildMesh(facets: readonly (readonly Corner[])[], isShown: (corner: Corner) => boolean = () => true): Mesh {
  const polyface = IndexedPolyface.create();
  for (const facet of facets) {
    for (const corner of facet) polyface.addPointIndex(polyface.addPointXYZ(...corner), isShown(corner));
    polyface.terminateFacet();
  }
  const params = new DisplayParams({ type: DisplayParamsType.Mesh, lineColor: ColorDef.red, fillColor: ColorDef.red });
  const builders = new MeshBuilderMap(1e-6);
  const key = { order: 0, params, type: MeshPrimitiveType.Mesh, hasNormals: false, isPlanar: false };
  builders.getBuilder(key).addFromPolyface(polyface.createVisitor(), { fillColor: ColorDef.red.toJSON() });
  // One key serves all facets, so a single mesh receives them. If no triangle came out, the mesh
  // would be filtered away and this would be `undefined`.
  return builders.meshes[0];
}

/**
 * Adds up half the length of each triangle's cross product. Lengths have no sign, so triangles
 * that overlap or reach outside the facet make the sum too large instead of cancelling out.
 */
function getArea({ points, triangles: { indices } }: Mesh): number {
  let area = 0;
  for (let i = 0; i < indices.length; i += 3) {
    // The cast holds because the builder passes the `Point3d` corners of facets to the mesh as
    // they are.
    const [a, b, c] = [0, 1, 2].map((corner) => points[indices[i + corner]] as Point3d);
    area += a.crossProductToPoints(b, c).magnitude() / 2;
  }
  return area;
}

/**
 * Returns the number of plain edges, then that of silhouettes. Both lists have two entries for
 * each edge, and a missing list counts as 0.
 */
const countEdges = (mesh: Mesh) => {
  const edges = createMeshEdges(mesh, new MeshEdgeCreationOptions(MeshEdgeType.AllEdges));
  return [(edges?.segments.length ?? 0) / 2, (edges?.silhouettes?.length ?? 0) / 2];
};

/**
 * Has 24 corners at 8 places, and 12 edges that two facets share. Each facet runs counterclockwise
 * as seen from outside.
 */
const cube: readonly (readonly Corner[])[] = [
  [
    [0, 0, 0],
    [0, 1, 0],
    [1, 1, 0],
    [1, 0, 0],
  ],
  [
    [0, 0, 1],
    [1, 0, 1],
    [1, 1, 1],
    [0, 1, 1],
  ],
  [
    [0, 0, 0],
    [1, 0, 0],
    [1, 0, 1],
    [0, 0, 1],
  ],
  [
    [1, 0, 0],
    [1, 1, 0],
    [1, 1, 1],
    [1, 0, 1],
  ],
  [
    [1, 1, 0],
    [0, 1, 0],
    [0, 1, 1],
    [1, 1, 1],
  ],
  [
    [0, 1, 0],
    [0, 0, 0],
    [0, 0, 1],
    [0, 1, 1],
  ],
];

/** The wall of a round column of this many sides. */
const column = (sides: number) =>
  Array.from({ length: sides }, (_, side) => {
    const at = (i: number, z: number): Corner => {
      // The remainder takes the end of the last side back to angle 0, so the wall closes at
      // exactly the coordinates where it began.
      const angle = (2 * Math.PI * (i % sides)) / sides;
      return [Math.cos(angle), Math.sin(angle), z];
    };
    return [at(side, 0), at(side + 1, 0), at(side + 1, 1), at(side, 1)];
  });

describe("MeshBuilder", () => {
  test("keeps the shape of concave facets in every plane, and shares vertices", () => {
    const angle: readonly Corner[] = [
      [0, 0, 0],
      [3, 0, 0],
      [3, 1, 0],
      [1, 1, 0],
      [1, 3, 0],
      [0, 3, 0],
    ];
    // Lies in the plane x = 0, where a triangulation that looked only at x and y would find no
    // area.
    const upright = angle.map(([x, y]): Corner => [0, y, x]);
    // The area is 3 · 1 + 1 · 2 = 5. A plain fan from the first corner of the reversed facet would
    // cover the notch and add up to 9.
    for (const facet of [angle, [...angle].reverse(), upright]) expect(getArea(buildMesh([facet]))).toBeCloseTo(5, 10);
    expect(buildMesh(cube).points).toHaveLength(8);
  });

  test("fills what a facet encloses that crosses itself", () => {
    const bowTie: readonly Corner[] = [
      [0, 0, 0],
      [2, 2, 0],
      [2, 0, 0],
      [0, 2, 0],
    ];
    const mesh = buildMesh([bowTie]);
    // Two triangles of area 1 meet where the diagonals cross, at (1, 1). That crossing is the
    // fifth vertex, and each triangle has three edges.
    expect(getArea(mesh)).toBeCloseTo(2, 10);
    expect(mesh.points).toHaveLength(5);
    expect(countEdges(mesh)).toEqual([6, 0]);
    // Only the corner (0, 0) fails this, which hides the diagonal to (2, 2). The crossing cuts
    // that diagonal in two, so 4 of the 6 edges remain.
    const isShown = ([x, y]: Corner) => x + y > 0;
    expect(countEdges(buildMesh([bowTie], isShown)), "without a diagonal").toEqual([4, 0]);
  });

  test("draws edges where facets meet at an angle, and where a round body turns away", () => {
    // The cube's facets meet at right angles and give plain edges. Neighbouring sides of the
    // column turn by only 360 / 60 = 6 degrees, so the lines between them become silhouettes.
    expect(countEdges(buildMesh(cube))).toEqual([12, 0]);
    // Both rims, and the lines between the sides.
    expect(countEdges(buildMesh(column(60)))).toEqual([120, 60]);
  });

  test("begins another mesh when one has no room for more colours", () => {
    const builders = new MeshBuilderMap(0);
    const [type, color] = [DisplayParamsType.Linear, ColorDef.black];
    const params = new DisplayParams({ type, lineColor: color, fillColor: color });
    const key = { order: 0, params, type: MeshPrimitiveType.Point, hasNormals: false, isPlanar: false };
    // The builder is fetched anew for each point, because `getBuilder` is what checks for a full
    // colour map. One kept through the loop would throw at the 65,536th colour.
    for (let i = 0; i < 65_600; i++) builders.getBuilder(key).addPolyline([{ x: i, y: 0, z: 0 }], i);
    // The full mesh comes first, and the other 65,600 − 65,535 = 65 points are in the second.
    expect(builders.meshes.map(({ points }) => points.length)).toEqual([65_535, 65]);
  });
});
