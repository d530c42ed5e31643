import { expectDefined } from "#core/expectDefined.ts";
import type { CurveChain } from "#geometry/curves/chains/CurveChain.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeCountMap } from "./StrokeCountMap.ts";
import type { StrokeOptions } from "./StrokeOptions.ts";

/** The stroke counts of a chain, one map for each curve. */
export class StrokeCountChain {
  readonly maps: StrokeCountMap[];
  readonly parent: CurveChain;

  private constructor(parent: CurveChain, maps: StrokeCountMap[]) {
    this.parent = parent;
    this.maps = maps;
  }

  static create(chain: CurveChain, options?: StrokeOptions): StrokeCountChain {
    const maps = chain.children.map((curve) => {
      curve.computeAndAttachRecursiveStrokeCounts(options);
      return expectDefined(curve.strokeCountMap);
    });
    return new StrokeCountChain(chain, maps);
  }

  /** The strokes of the whole chain, as many as the maps say. */
  getStrokes(): LineString3d {
    const strokes = LineString3d.create();
    for (const map of this.maps) map.primitive?.addMappedStrokesToLineString3D(map, strokes);
    return strokes;
  }
}
