import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { Placement3d, type Placement3dProps } from "#common/element/Placement3d.ts";
import { computeChildTileRanges } from "#common/tile/childTiles.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { TextFonts } from "#native/fonts/ModelFonts.ts";
import { readGeometry } from "#native/tiles/bodies/readGeometry.ts";
import { Appearances, toIdPair } from "#native/tiles/build/Appearances.ts";
import { makeTile } from "#native/tiles/build/makeTile.ts";
import { meetsTile, type TileContents } from "#native/tiles/build/TileContents.ts";
import type { TileElement } from "#native/tiles/build/TileElement.ts";
import { computeRootRange } from "#native/tiles/serve/tileRange.ts";
import { SectionCut } from "#native/tiles/shapes/SectionCut.ts";
import { toMatrix3x4 } from "#native/tiles/shapes/Shape.ts";

/** An element as the database has it. Its box must hold its geometry. */
export interface TestElement {
  readonly id: Id64String;
  /** The default sub-category has the next id. */
  readonly category: Id64String;
  readonly placement: Placement3dProps;
  readonly geom: GeometryStreamProps;
}

/** Fonts are files, which pages can't read. */
const noFonts: TextFonts = {
  getFace: () => {
    throw new Error("Test tiles have no texts");
  },
};

/** Colours of sub-categories by their id, as `ColorDef` numbers. */
export type TestColors = Readonly<Record<Id64String, number>>;

/**
 * The content of a tile of these elements, made as the backend makes it, without a database; works in pages too.
 *
 * ```ts
 * const box = { box: { origin: [0, 0, 0], baseX: 2, baseY: 1, topOrigin: [0, 0, 3], capped: true } };
 * const placement = { origin: [5, 0, 0], angles: {}, bbox: { low: [0, 0, 0], high: [2, 1, 3] } };
 * const { bytes, range } = makeTestTile([{ id: "0x20", category: "0x10", placement, geom: [box] }], { "0x11": 0x0000ff });
 * ```
 */
export function makeTestTile(
  elements: readonly TestElement[],
  colors: TestColors = {},
  options: Partial<Pick<TileContents, "range" | "edges" | "multiplier" | "encoder" | "timeline">> & {
    /** The JSON text of a clip at which bodies are closed. */
    readonly sectionCut?: string | undefined;
  } = {},
): { readonly bytes: Uint8Array<ArrayBuffer>; readonly range: Range3d } {
  const appearances = new Appearances();
  for (const [id, color] of Object.entries(colors)) appearances.add(toIdPair(id), { color });
  const contentRange = new Range3d();
  const tileElements = elements.map(({ id, category, placement, geom }): TileElement => {
    const { transform, ...placed } = readPlacement(placement);
    contentRange.extendRange(placed.range);
    return {
      id: toIdPair(id),
      category: toIdPair(category),
      ...placed,
      matrix: transform,
      content: readGeometry(geom, noFonts),
    };
  });
  const range = options.range ?? computeRootRange(contentRange);
  const isEmpty = (child: Range3d) => !tileElements.some((element) => meetsTile(element.range, child));
  let emptySubRangeMask = 0;
  for (const [index, child] of computeChildTileRanges({ range }, { is2d: false }).entries())
    if (isEmpty(child.range)) emptySubRangeMask |= 1 << ((index >> 2) | (index & 2) | ((index & 1) << 2));
  const bytes = makeTile({
    range,
    elements: tileElements,
    appearances,
    findPart: () => undefined,
    edges: options.edges ?? defaultTileOptions.edgeOptions,
    is2d: false,
    multiplier: options.multiplier ?? 1,
    encoder: options.encoder,
    timeline: options.timeline,
    sectionCut: options.sectionCut === undefined ? undefined : new SectionCut(options.sectionCut),
    leftOutSize: 0,
    emptySubRangeMask,
  });
  if (!bytes) throw new Error("The tile was cancelled");
  return { bytes, range };
}

function readPlacement(props: Placement3dProps) {
  const placement = Placement3d.fromJSON(props);
  return { transform: toMatrix3x4(placement.transform), range: placement.calculateRange() };
}
