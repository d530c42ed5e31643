import type { DrapedPicture } from "#frontend/render/RenderSystem.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { MapTileTreeScaleRangeVisibility } from "#frontend/view/mapServices.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";

/** The part of the map that a tile covers, in fractions of the web-mercator map: x to the east, y to the south. */
export type MercatorArea = LowAndHighXY;

/** The pictures of one layer, for the tiles of a map. */
export interface ImageryTree {
  /**
   * Returns the best pictures that are there for a tile, the lowest first, and asks for better ones. Pictures on their
   * way count as missing tiles of the scene.
   * @param coarseness How many levels coarser they may be than they should.
   */
  findPictures(area: MercatorArea, context: SceneContext, coarseness?: number): readonly DrapedPicture[];
  /** Returns how many pictures lie on a tile once they are there. */
  countPictures(area: MercatorArea, coarseness: number): number;
  /** Whether there are pictures for a tile of this size. */
  getScaleRangeVisibility(area: MercatorArea): MapTileTreeScaleRangeVisibility;
}
