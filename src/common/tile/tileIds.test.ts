/*
 * Checks that the ids of tile trees and of tiles read back as what they were made from, since the
 * text is all that carries these settings. Tree ids go through writing and parsing, and content
 * ids through a provider that also derives the ids of children. The remaining tests cover the
 * choice of a format version, the division of a range, and the tolerance of curves.
 */
import { describe, expect, test } from "vitest";
import { BatchType } from "#common/render/BatchType.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { ContentIdProvider } from "./ContentIdProvider.ts";
import { computeChildTileProps, computeChildTileRanges, computeTileChordTolerance } from "./childTiles.ts";
import type { EdgeOptions } from "./EdgeOptions.ts";
import {
  ContentFlags,
  CurrentVxtlVersion,
  defaultTileOptions,
  getMaximumMajorTileFormatVersion,
  TileOptions,
} from "./TileOptions.ts";
import { parseVarnixTileTreeId, type VarnixTileTreeId, varnixTileTreeIdToString } from "./VarnixTileTreeId.ts";

describe("tile ids", () => {
  const edges: (EdgeOptions | false)[] = [false];
  for (const type of ["non-indexed", "indexed", "compact"] as const)
    edges.push({ type, smooth: false }, { type, smooth: true });
  // The section cut holds "-" and "_", which also separate the parts of an id, and a letter beyond
  // ASCII; none of them may confuse the parser.
  const treeIds: VarnixTileTreeId[] = [
    ...edges.map((edge) => ({ type: BatchType.Primary, edges: edge }) as const),
    {
      type: BatchType.Primary,
      edges: false,
      enforceDisplayPriority: true,
      animationId: "0x1f",
      sectionCut: '[{"planes":"ä-_"}]',
    },
    { type: BatchType.VolumeClassifier, expansion: 0 },
    { type: BatchType.PlanarClassifier, expansion: 1.5e-7, animationId: "0x2" },
  ];

  test.each(treeIds)("a tree id reads back: %o", (treeId) => {
    const id = varnixTileTreeIdToString("0x1c", treeId, defaultTileOptions);
    expect(parseVarnixTileTreeId(id)).toMatchObject({ modelId: "0x1c", treeId });
    const { edgeOptions } = TileOptions.fromTreeIdAndContentId(id, "-1-0-0-0-0-1");
    // Classifiers have no `edges` to compare with, so only primary trees are checked.
    if (treeId.type === BatchType.Primary) expect(edgeOptions).toEqual(treeId.edges);
  });

  test.each(["", "4-0x1", "4_0_1-0x1", "4_0-0x1;DROP", "4_0-E:1_0x1", "4_0-S:abc_0x1"])("%j is no tree id", (id) => {
    expect(() => parseVarnixTileTreeId(id)).toThrow("Invalid tree Id");
  });

  test.each([3, 4])("children of version %i have ids that read back", (version) => {
    const provider = ContentIdProvider.create(true, defaultTileOptions, version);
    const range = new Range3d(0, 0, 0, 8, 2, 2);
    // 129 is 1 + 128, so the sub-ranges 0 and 7 are empty and six children remain. The first is
    // sub-range 1, the upper half in k: i = 2 * 300, j = 2 * 10, k = 2 * 1 + 1.
    const parent = { contentId: provider.computeId(12, 300, 10, 1, 1), range, isLeaf: false, emptySubRangeMask: 129 };
    const { children, numEmpty } = computeChildTileProps(parent, provider, { is2d: false });
    expect(numEmpty).toBe(2);
    expect(provider.parse(children[0].contentId)).toEqual({ depth: 13, i: 600, j: 20, k: 3, multiplier: 1 });
    // A tile with a size multiplier isn't divided: its one child keeps depth and place, and has
    // twice the multiplier, 16 for 8.
    const finer = computeChildTileProps({ ...parent, sizeMultiplier: 8 }, provider, { is2d: false }).children;
    expect(finer.map(({ contentId }) => provider.parse(contentId))).toEqual([
      { depth: 12, i: 300, j: 10, k: 1, multiplier: 16 },
    ]);
    // A multiplier below 1 has to survive the id too.
    const coarser = provider.idFromParentAndMultiplier(provider.rootContentId, 1 / 32);
    expect(provider.parse(coarser)).toEqual({ depth: 0, i: 0, j: 0, k: 0, multiplier: 1 / 32 });
  });

  test("the flags of tiles before version 4 stay in their own ids", () => {
    const id = ContentIdProvider.create(true, defaultTileOptions, 3).rootContentId;
    expect(id).toBe(`_3_${ContentFlags.AllowInstancing}_0_0_0_0_1`);
    expect(() => TileOptions.fromTreeIdAndContentId("3_0-0x1", id)).toThrow("Invalid content Id");
  });

  // The backend's major version is in the upper 16 bits: 0x30001 holds a configured 10 down to 3.
  // A configured 0.5 still gives 1, and a backend of 9 gives no more than the current version.
  test.each([
    [10, 0x30001, 3],
    [0.5, undefined, 1],
    [Number.POSITIVE_INFINITY, 0x90000, CurrentVxtlVersion.Major],
  ])("of %d with a backend of %s version %d is asked for", (configured, word, expected) => {
    expect(getMaximumMajorTileFormatVersion(configured, word)).toBe(expected);
  });

  test("a long range is halved twice along the same side", () => {
    // The range is cut into four along x and two along z, and stays whole along y. Bit 4 of the
    // mask, binary 100, stands for the child at index 1, binary 001.
    const tile = { range: new Range3d(0, 0, 0, 8, 2, 2), emptySubRangeMask: 16 };
    const children = computeChildTileRanges(tile, { is2d: false });
    expect(children.map(({ isEmpty }) => isEmpty)).toEqual([false, true, false, false, false, false, false, false]);
    expect(children[0].range.toJSON()).toEqual({ low: [0, 0, 0], high: [2, 2, 1] });
    expect(children[7].range.toJSON()).toEqual({ low: [6, 0, 1], high: [8, 2, 2] });
  });
});

test("a tile's curves are as fine as its size in pixels and its multiplier ask", () => {
  // The diagonal is 13 in space, and 5 when only x and y count. Divided by twice the 100 pixels,
  // it gives the tolerance. Multipliers below 1 don't make it coarser.
  const range = new Range3d(0, 0, 0, 3, 4, 12);
  const tolerance = (sizeMultiplier?: number, is3d = true) =>
    computeTileChordTolerance({ range, ...(sizeMultiplier !== undefined && { sizeMultiplier }) }, is3d, 100);
  expect(tolerance()).toBe(13 / 200);
  expect([tolerance(0.5), tolerance(2)]).toEqual([tolerance(), tolerance() / 2]);
  expect(tolerance(1, false)).toBe(5 / 200);
  // A range without any points has no diagonal to measure, and gives 0 instead of an infinite or
  // invalid number.
  expect(computeTileChordTolerance({ range: new Range3d() }, true, 100)).toBe(0);
});
