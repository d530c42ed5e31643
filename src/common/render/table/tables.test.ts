/*
 * Checks how vertex tables, edge tables and line triangles are laid out, down to single bytes,
 * since shaders read them by offset. The tests pass small texture sizes, such as 32 or 40 texels,
 * so that a few hundred vertices already need several rows or several pieces. The dividing tests
 * give each vertex values that follow from its number, so a vertex can be recognised after it was
 * renumbered. The edge tests build one table from different inputs and compare the results.
 */
import { describe, expect, test } from "vitest";
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { computeDimensions } from "#common/render/computeDimensions.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { createMeshParams } from "./createMeshParams.ts";
import { computePolylineCumulativeDistances, createPointStringParams } from "./createPolylineParams.ts";
import { divideMesh } from "./divideMesh.ts";
import { dividePoints } from "./dividePoints.ts";
import {
  buildEdgeTable,
  CompactEdgeCode,
  calculateEdgeTableParams,
  edgeTableFromCompactEdges,
  edgeTableFromNet,
  edgeTableFromSegments,
} from "./edgeTable.ts";
import { PolylineVertex } from "./PolylineVertex.ts";
import { tessellatePolylines } from "./tessellatePolylines.ts";
import { VertexIndices } from "./VertexIndices.ts";
import { buildVertexTable, maxVerticesOfTable } from "./VertexTable.ts";

test("tables use all the room of a texture, and no more", () => {
  for (const maxSize of [16, 40, 61]) {
    for (let perEntry = 1; perEntry <= 7; perEntry++) {
      const maxEntries = maxVerticesOfTable(maxSize, perEntry, 0);
      for (let count = 1; count <= maxEntries; count++) {
        const { width, height } = computeDimensions(count, perEntry, 0, maxSize);
        const name = `${count} entries of ${perEntry} texels: ${width} x ${height}`;
        expect(Math.max(width, height), name).toBeLessThanOrEqual(maxSize);
        // The width is divided first because an entry can't go on in the next row. With 16 texels
        // and 7 per entry, a row holds two entries and leaves two texels over.
        expect(Math.floor(width / perEntry) * height, name).toBeGreaterThanOrEqual(count);
      }
    }
  }
});

describe("vertex tables", () => {
  const points = Array.from({ length: 100 }, (_, i) => Point3d.create(i, i * 2, -i));
  const features = new FeatureIndex();
  features.type = FeatureIndexType.NonUniform;
  // These numbers need more than 16 bits, so a feature that is cut to two bytes shows.
  features.featureIDs = Uint32Array.from(points, (_, i) => 70_000 + i);
  const colors = new ColorIndex();
  colors.initNonUniform(
    Uint32Array.of(0x0000ff, 0x00ff00),
    points.map((_, i) => i % 2),
    false,
  );
  const normals = points.map((_, i) => 1000 + i);

  // Where shaders look for the feature, the colour index and the normal of a vertex, in bytes.
  test.each([
    ["quantized", QPoint3dList.fromPoints(points), { feature: 8, color: 6, normal: 12 }],
    ["unquantized", points, { feature: 12, color: 16, normal: 18 }],
  ])("hold all that a vertex has, on several rows: %s", (_, positions, at) => {
    const table = buildVertexTable({ points: positions, features, colors, normals }, 40);
    if (!table) throw new Error("The table has no room");
    expect(table.width % table.numRgbaPerVertex, "vertices lie in one row").toBe(0);
    expect(Math.max(table.width, table.height)).toBeLessThanOrEqual(40);
    // The view counts from the start of the buffer, not of the data, so the offsets below hold
    // only while the data begins at byte 0.
    const view = new DataView(table.data.buffer);
    // The last vertex, which lies in a later row. Plain multiplication finds it because rows end
    // with a whole vertex and have no gap.
    const start = 99 * table.numRgbaPerVertex * 4;
    const read = [at.feature, at.color, at.normal].map((offset, i) =>
      i === 0 ? view.getUint32(start + offset, true) : view.getUint16(start + offset, true),
    );
    expect(read).toEqual([70_099, 1, 1099]);
    const firstColor = 100 * table.numRgbaPerVertex * 4;
    // Colours follow the last vertex, four bytes each with red first: 0x0000ff becomes 255, 0, 0
    // and an opaque 255.
    expect([...table.data.subarray(firstColor, firstColor + 8)]).toEqual([255, 0, 0, 255, 0, 255, 0, 255]);
  });

  test("are not made when the vertices have no room", () => {
    // The normal of an unquantized vertex ends at byte 20, so a vertex takes at least five texels.
    // That makes 500 for 100 vertices, and 20 x 20 has 400.
    expect(buildVertexTable({ points, features, colors, normals }, 20)).toBeUndefined();
  });
});

test.each([true, false])("more points than a table holds are divided, quantized: %s", (isQuantized) => {
  const numbers = Array.from({ length: 1000 }, (_, i) => i);
  const places = numbers.map((i) => Point3d.create(i, 0, 0));
  const points = isQuantized ? QPoint3dList.fromPoints(places) : places;
  const features = new FeatureIndex();
  features.type = FeatureIndexType.NonUniform;
  features.featureIDs = Uint32Array.from(numbers);
  const colors = new ColorIndex();
  colors.initNonUniform(
    Uint32Array.from(numbers.slice(0, 9)),
    numbers.map((i) => i % 9),
    false,
  );
  // Every second one is drawn.
  const polylines = [numbers.filter((i) => i % 2 === 1)];
  const pieces = dividePoints({ points, features, colors, polylines, flags: { isDisjoint: true } }, 32);
  const drawn = pieces.flatMap((piece) => {
    // A piece is of use only if it fits into a table of the same size that it was divided for.
    expect(createPointStringParams(piece, 32)).toBeDefined();
    return Array.from(piece.polylines[0], (vertex) => {
      // Vertex numbers count within a piece, so the original number is read back from x.
      // Unquantizing can be slightly off, hence the rounding below.
      const { x } = piece.points instanceof QPoint3dList ? piece.points.unquantize(vertex) : piece.points[vertex];
      const feature = piece.features.featureIDs?.[vertex] ?? 0;
      return [Math.round(x), feature, piece.colors.nonUniform?.indices[vertex]];
    });
  });
  // Pieces joined in their order give the drawn points in the old order, none lost or doubled.
  // Point 11, for example, comes back as [11, 11, 2].
  expect(drawn).toEqual(polylines[0].map((i) => [i, i, i % 9]));
});

test("a mesh of more vertices than a table holds is divided, with its edges", () => {
  // A strip of squares. Each corner has the number of its place as its colour, feature and normal.
  const count = 402;
  const numbers = Array.from({ length: count }, (_, i) => i);
  // Corner 5 lies at (2, 1), and 2 * 2 + 1 gives 5 again, which is how the pieces are read below.
  const points = numbers.map((i) => Point3d.create(i >> 1, i & 1, 0));
  const squares = numbers.filter((i) => i % 2 === 0 && i < count - 2);
  const vertIndices = squares.flatMap((i) => [i, i + 2, i + 3, i, i + 3, i + 1]);
  const segments = squares.flatMap((i) => [i, i + 2]);
  const silhouettes = squares.flatMap((i) => [i + 1, i + 3]);
  const features = new FeatureIndex();
  features.type = FeatureIndexType.NonUniform;
  features.featureIDs = Uint32Array.from(numbers);
  const colors = new ColorIndex();
  colors.initNonUniform(Uint32Array.from(numbers), numbers, false);
  // One normal pair for each silhouette. Its value is the number of the square, one less than the
  // corner where the silhouette begins.
  const edges = { segments, silhouettes, normalPairs: squares };
  const mesh = { points: QPoint3dList.fromPoints(points), normals: numbers, vertIndices, features, colors, edges };
  const pieces = divideMesh(mesh, 32);
  // Without this, a mesh that came back whole would pass the rest.
  expect(pieces.length).toBeGreaterThan(1);
  expect(pieces.every((piece) => createMeshParams(piece, 32))).toBe(true);

  const all = { vertIndices: [] as number[], segments: [] as number[], silhouettes: [] as number[] };
  for (const piece of pieces) {
    // Maps the vertex numbers of a piece to those of the whole mesh. Corners at a cut can be in
    // more than one piece, so each piece is compared with its own places.
    const places = (piece.points as QPoint3dList).list.map((_, i) => {
      const { x, y } = (piece.points as QPoint3dList).unquantize(i);
      return 2 * Math.round(x) + Math.round(y);
    });
    expect(Array.from(piece.normals ?? [])).toEqual(places);
    expect(Array.from(piece.features.featureIDs ?? [])).toEqual(places);
    expect(Array.from(piece.colors.nonUniform?.indices ?? [])).toEqual(places);
    all.vertIndices.push(...Array.from(piece.vertIndices, (i) => places[i]));
    all.segments.push(...Array.from(piece.edges?.segments ?? [], (i) => places[i]));
    all.silhouettes.push(...Array.from(piece.edges?.silhouettes ?? [], (i) => places[i]));
    const pairs = Array.from(piece.edges?.silhouettes ?? []).filter((_, i) => i % 2 === 0);
    // A piece without edges fails here, as `undefined` doesn't equal an empty list.
    expect(piece.edges?.normalPairs).toEqual(pairs.map((i) => places[i] - 1));
  }
  expect(all).toEqual({ vertIndices, segments, silhouettes });
});

describe("edge tables", () => {
  // A segment takes 6 bytes and a silhouette 10, so a row of 15 texels, 60 bytes, holds whole
  // entries of both. In the first case silhouettes would begin at byte 42 and one would cross the
  // row's end, from 52 to 62; padding of 8 moves the start to 50. In the second, 42 + 30 bytes are
  // 18 texels, which fit in one row and need no padding.
  test.each([
    [[7, 3, 16], { width: 15, height: 2, silhouettePadding: 8, silhouetteStartByteIndex: 42 }],
    [[7, 3, 19], { width: 18, height: 1, silhouettePadding: 0, silhouetteStartByteIndex: 42 }],
    // A table of exactly the largest size isn't one row.
    [[12, 0, 18], { width: 15, height: 2, silhouettePadding: 0, silhouetteStartByteIndex: 72 }],
  ])("of %j segments, silhouettes and largest size", ([segments, silhouettes, maxSize], expected) => {
    expect(calculateEdgeTableParams(segments, silhouettes, maxSize)).toEqual(expected);
  });

  test("are the same from codes and from lists", () => {
    const { Hidden, Visible, Silhouette, VisibleDuplicate } = CompactEdgeCode;
    const codes = [Visible, Hidden, Silhouette, VisibleDuplicate, Visible, Hidden];
    const visibility = new Uint8Array(2);
    codes.forEach((code, i) => {
      // Four codes share a byte, two bits each, the first in the lowest bits.
      visibility[i >> 2] |= code << ((i & 3) * 2);
    });
    const indices = VertexIndices.fromArray([0, 1, 2, 70_000, 1, 3]);
    const compact = edgeTableFromCompactEdges(visibility, indices, [0xfedc1234], 2048);
    // Code i belongs to the edge from corner i to the next one of its triangle. Codes 0 and 4 give
    // 0-1 and 1-3, code 2 gives the silhouette 2-0, and the duplicate 70000-1 is left out.
    const lists = { segments: [0, 1, 1, 3], silhouettes: [2, 0], normalPairs: [0xfedc1234] };
    expect(compact).toEqual(buildEdgeTable(lists, 2048));
    const withBreadths = edgeTableFromCompactEdges(visibility, indices, [0xfedc1234], 2048, [0x5a000000, 0xa5000003]);
    // These are the high bytes of the vertex numbers 0, 1, 1 and 3, which leave them zero. The
    // breadths go into their upper halves: 0x5a gives 0xa0, then 0x50.
    expect([2, 5, 8, 11].map((byte) => expectDefined(withBreadths).data[byte])).toEqual([0xa0, 0x50, 0x50, 0xa0]);
    // Here an edge has a single bit: bits 0 and 4 are set, for 0-1 and 1-3.
    expect(edgeTableFromNet(Uint8Array.of(0b10001), indices, 2048)).toEqual(
      buildEdgeTable({ segments: [0, 1, 1, 3] }, 2048),
    );
    // A quad repeats its edge at six corners, yet the table gets one entry for it. The other end
    // takes the first three of every four bytes, low byte first.
    const corners = (start: number, end: number) => ({
      indices: VertexIndices.fromArray(Array.from({ length: 6 }, () => start)),
      endPointAndQuadIndices: Uint8Array.from({ length: 24 }, (_, i) => (i % 4 === 0 ? end : 0)),
    });
    const normalPairs = Uint8Array.from({ length: 24 }, (_, i) => [0x34, 0x12, 0xdc, 0xfe][i % 4]);
    const quads = { segments: corners(1, 3), silhouettes: { ...corners(2, 0), normalPairs } };
    expect(edgeTableFromSegments(quads, 2048)).toEqual(buildEdgeTable({ ...lists, segments: [1, 3] }, 2048));
    // The silhouette follows two segments of 6 bytes: its ends 2 and 0 in three bytes each, then
    // the normal pair with its low byte first.
    expect([...(compact?.data ?? [])].slice(12, 22)).toEqual([2, 0, 0, 0, 0, 0, 0x34, 0x12, 0xdc, 0xfe]);
  });
});

describe("lines", () => {
  test("have corners that say where they go", () => {
    const vertex = new PolylineVertex();
    expect(vertex.computeParam(true, true, true, true)).toBe(12);
    // What the strip builder passes for the end of an open line [0, 1]: the last vertex is its own
    // successor.
    vertex.init(false, true, 1, 0, 1);
    expect(vertex.computeParam(true)).toBe(75);
  });

  // Six corners for a segment and twelve for a joint. The closed line has three segments and three
  // joints: 18 + 36 = 54.
  test.each([
    ["open", [0, 1, 2], 1, 12],
    ["open and wide: a joint", [0, 1, 2], 8, 24],
    ["closed and wide: a joint at each vertex", [0, 1, 2, 0], 8, 54],
    ["a single point", [0], 1, undefined],
  ])("become triangles: %s", (_, line, width, numCorners) => {
    expect(tessellatePolylines([line], width)?.indices.length).toBe(numCorners);
  });

  test("know how far along each vertex is", () => {
    const points = [0, 3, 3, 9].map((x, i) => Point3d.create(x, i === 2 ? 4 : 0, 0));
    const lines = { points, polylines: [[0, 1, 2, 0], [3]] };
    // Distances are stored by vertex. The closing side would bring vertex 0 to 12, but it keeps
    // the 0 of the start.
    expect([...computePolylineCumulativeDistances(lines)]).toEqual([0, 3, 7, 0]);
    const afterAnother = new Map([[0, 10]]);
    // The 10 moves the whole first line, while the second still begins at 0.
    expect([...computePolylineCumulativeDistances(lines, afterAnother)]).toEqual([10, 13, 17, 0]);
  });
});
