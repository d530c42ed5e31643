/*
 * Runs tiles from `makeTestTile` through `parseVxtlDocument` and compares the result with the
 * boxes that went in. Positions are checked by collecting the vertices of each element again
 * through the feature table, so wrong vertices, features or centres all show up as wrong ranges.
 * Further tests cover compressed tables, both ways of splitting for an animation, and damaged
 * input.
 */
import { MeshoptEncoder } from "meshoptimizer";
import { describe, expect, test } from "vitest";
import { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import type { ModelTimelineProps } from "#common/schedule/RenderScheduleProps.ts";
import { ModelTimeline } from "#common/schedule/timelines.ts";
import { TileReadStatus } from "#common/tile/TileReadStatus.ts";
import { readVertices } from "#frontend/tiles/testing/readVertices.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { makeTestTile, type TestElement } from "#testing/makeTestTile.ts";
import { parseVxtlDocument } from "./parseVxtlDocument.ts";
import type { VxtlDocument, VxtlGeometryPrimitive } from "./VxtlDocument.ts";

const options = { maxVertexTableSize: 2048, loadEdges: true };

/**
 * The box is 2 by 1 by 3 with its low corner at the given point. Being capped, it has 6 faces of 2
 * triangles each, 12 triangles in all, and 12 edges. The tests below count on these numbers.
 */
function makeBox(id: string, x: number, y: number, z: number): TestElement {
  const box = { origin: [0, 0, 0], baseX: 2, baseY: 1, topOrigin: [0, 0, 3], capped: true };
  const placement = { origin: [x, y, z], angles: {}, bbox: { low: [0, 0, 0], high: [2, 1, 3] } };
  return { id, category: "0x10", placement, geom: [{ box }] as TestElement["geom"] };
}

/** Returns the box around the vertices of each element, in the coordinates of the tile's tree. */
function findElementRanges(document: VxtlDocument): Map<string, Range3d> {
  // Vertices are relative to `rtcCenter` where the document has one, so it is added back below.
  const { featureTable, rtcCenter = { x: 0, y: 0, z: 0 } } = document;
  const features = new PackedFeatureTable(featureTable.data, "0x1", featureTable.numFeatures);
  const ranges = new Map<string, Range3d>();
  // Groups have no `primitives` of their own and are passed over, so elements within them wouldn't
  // be found.
  const primitives = document.nodes.flatMap((node) => ("primitives" in node ? node.primitives : []));
  for (const { vertices } of primitives as VxtlGeometryPrimitive[]) {
    for (const [feature, x, y, z] of readVertices(vertices)) {
      const id = features.findElementId(feature);
      // A null range takes on the first point that extends it, so each box starts from its own
      // vertices and not from the origin.
      const range = ranges.get(id) ?? Range3d.createNull();
      ranges.set(id, range);
      range.extendXYZ(rtcCenter.x + x, rtcCenter.y + y, rtcCenter.z + z);
    }
  }
  return ranges;
}

describe("parseVxtlDocument", () => {
  test("finds each element where the model has it, with its edges", async () => {
    const elements = [makeBox("0x20", 5, 0, 0), makeBox("0x21", -40, 8, 2), makeBox("0x22", 5, 30, -7)];
    const document = await parseVxtlDocument({ ...options, data: makeTestTile(elements).bytes });
    // A number is a status. Throwing it makes a failed parse tell its reason, and narrows the type
    // for the rest.
    if (typeof document === "number") throw new Error(`status ${document}`);
    const ranges = findElementRanges(document);
    expect([...ranges.keys()].sort()).toEqual(["0x20", "0x21", "0x22"]);
    for (const { id, placement } of elements) {
      const [x, y, z] = placement.origin as number[];
      expect(ranges.get(id)?.isAlmostEqual(new Range3d(x, y, z, x + 2, y + 1, z + 3), 0.01), id).toBe(true);
    }
    const [node] = document.nodes;
    // If the first node is a group or its first primitive isn't a mesh, this is `undefined` and
    // the count of edges below fails at 0.
    const mesh = "primitives" in node && node.primitives[0].type === "mesh" ? node.primitives[0] : undefined;
    const edges = mesh?.edges?.indexed;
    // An edge may be stored as a segment or as a silhouette, so only the sum is fixed: 3 boxes
    // with 12 edges each make 36.
    expect((edges?.numSegments ?? 0) + (edges?.numSilhouettes ?? 0)).toBe(elements.length * 12);
  });

  test.each([
    ["one colour", {}],
    ["two colours", { "0x11": 0x0000ff }],
  ])("unpacks large tables with %s", async (_, colors) => {
    // The encoder is WebAssembly and can't be called before it is ready.
    await MeshoptEncoder.ready;
    // The boxes stand 4 apart and are 2 wide, so no two of them touch. Ids start at 32, or 0x20.
    const elements = Array.from({ length: 600 }, (_, i) => ({
      ...makeBox(`0x${(i + 32).toString(16)}`, 4 * i, 0, 0),
      category: i % 2 === 0 ? "0x10" : "0x12",
    }));
    const { bytes } = makeTestTile(elements, colors, { encoder: MeshoptEncoder });
    const document = await parseVxtlDocument({ ...options, data: bytes });
    if (typeof document === "number") throw new Error(`status ${document}`);
    // Makes sure that the tile really is compressed; otherwise the test would pass without
    // unpacking anything.
    expect(JSON.stringify(document.json)).toContain("compressedSize");
    const ranges = findElementRanges(document);
    expect(ranges.size).toBe(600);
    // 0x2a is 42, thus box 42 - 32 = 10, which begins at x = 4 * 10 = 40. The tolerance is wider
    // than in the first test, as these tables span some 2400 units.
    expect(ranges.get("0x2a")?.isAlmostEqual(new Range3d(40, 0, 0, 42, 1, 3), 1)).toBe(true);
  });

  test.each(["page", "backend"])(
    "gives what an animation moves a node of its own, split by the %s",
    async (splitter) => {
      const elements = [makeBox("0x20", 5, 0, 0), makeBox("0x21", -40, 8, 2), makeBox("0x22", 5, 30, -7)];
      // Only 0x21 is animated, and its node has the number 7.
      const transformTimeline = [{ time: 0, value: { transform: [] } }];
      const elementTimelines = [{ batchId: 7, elementIds: ["0x21"], transformTimeline }];
      const timeline = ModelTimeline.fromJSON({ modelId: "0x1", elementTimelines } as unknown as ModelTimelineProps);
      const isSplitHere = splitter === "page";
      // The timeline goes either to the maker of the tile or to the parser, not to both. The
      // expectations are the same, so both ways of splitting must agree.
      const data = makeTestTile(elements, {}, isSplitHere ? {} : { timeline }).bytes;
      const document = await parseVxtlDocument({ ...options, data, ...(isSplitHere && { timeline }) });
      if (typeof document === "number") throw new Error(`status ${document}`);
      const found = document.nodes.map((node) => {
        const [mesh] = "primitives" in node ? node.primitives : [];
        const edges = mesh?.type === "mesh" ? mesh.edges?.indexed : undefined;
        return {
          node: "primitives" in node ? node.animationNodeId : undefined,
          elements: [...findElementRanges({ ...document, nodes: [node] }).keys()].sort(),
          triangles: mesh?.type === "mesh" ? VertexIndices.pack(mesh.indices).length / 3 : 0,
          edges: (edges?.numSegments ?? 0) + (edges?.numSilhouettes ?? 0),
        };
      });
      // Two boxes stay in the node without animation, with 2 * 12 triangles and edges, and one
      // moves to node 7.
      expect(found).toEqual([
        { node: undefined, elements: ["0x20", "0x22"], triangles: 24, edges: 24 },
        { node: 7, elements: ["0x21"], triangles: 12, edges: 12 },
      ]);
      // There is one entry per feature, and 0 means no animation node. 0x21 is the second feature.
      expect(Array.from(document.featureTable.animationNodeIds ?? [])).toEqual([0, 7, 0]);
    },
  );

  // The expected statuses are those of the first two checks in `parseVxtlDocument`, ahead of the
  // feature table.
  test.each([
    ["nothing", (bytes: Uint8Array<ArrayBuffer>) => bytes.subarray(0, 0), TileReadStatus.InvalidHeader],
    ["a tile cut short", (bytes: Uint8Array<ArrayBuffer>) => bytes.subarray(0, 200), TileReadStatus.InvalidHeader],
    [
      "a newer version",
      (bytes: Uint8Array<ArrayBuffer>) => {
        bytes[6] = 99;
        return bytes;
      },
      TileReadStatus.NewMajorVersion,
    ],
  ])("refuses %s", async (_, damage, status) => {
    // Each case makes a tile of its own, as the damage may change the bytes in place.
    const { bytes } = makeTestTile([makeBox("0x20", 0, 0, 0)]);
    expect(await parseVxtlDocument({ ...options, data: damage(bytes) })).toBe(status);
  });
});
