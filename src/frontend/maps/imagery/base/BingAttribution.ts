import type { MapTilingScheme } from "#common/geo/MapTilingScheme.ts";
import { QuadId } from "#common/geo/QuadId.ts";
import { Angle } from "#geometry/foundation/Angle.ts";

/** An area, in degrees, of which somebody's pictures are shown at some levels. All ends are included. */
export class Coverage {
  readonly lowerLeftLatitude: number;
  readonly lowerLeftLongitude: number;
  readonly upperRightLatitude: number;
  readonly upperRightLongitude: number;
  readonly minimumZoomLevel: number;
  readonly maximumZoomLevel: number;

  constructor(
    lowerLeftLatitude: number,
    lowerLeftLongitude: number,
    upperRightLatitude: number,
    upperRightLongitude: number,
    minimumZoomLevel: number,
    maximumZoomLevel: number,
  ) {
    this.lowerLeftLatitude = lowerLeftLatitude;
    this.lowerLeftLongitude = lowerLeftLongitude;
    this.upperRightLatitude = upperRightLatitude;
    this.upperRightLongitude = upperRightLongitude;
    this.minimumZoomLevel = minimumZoomLevel;
    this.maximumZoomLevel = maximumZoomLevel;
  }

  overlaps({ level, column, row }: QuadId, tilingScheme: MapTilingScheme): boolean {
    // Levels are compared first, which spares working out the tile's rectangle where the level
    // alone rules it out.
    if (level < this.minimumZoomLevel || level > this.maximumZoomLevel) return false;
    const { west, south, east, north } = tilingScheme.tileXYToRectangle(column, row, level);
    const degrees = Angle.degreesPerRadian;
    // The rectangle is in radians, the area in degrees. Touching edges count: at level 3, column 3
    // spans -45 to 0 degrees and so overlaps an area that begins at longitude 0.
    return (
      west * degrees <= this.upperRightLongitude &&
      east * degrees >= this.lowerLeftLongitude &&
      south * degrees <= this.upperRightLatitude &&
      north * degrees >= this.lowerLeftLatitude
    );
  }
}

/** Whom to name where his pictures are shown. */
export class BingAttribution {
  readonly copyrightMessage: string;
  private readonly coverages: readonly Coverage[];

  constructor(copyrightMessage: string, coverages: readonly Coverage[]) {
    this.copyrightMessage = copyrightMessage;
    this.coverages = coverages;
  }

  matchesTile({ contentId }: { readonly contentId: string }, tilingScheme: MapTilingScheme): boolean {
    const quadId = QuadId.fromContentId(contentId);
    // One area is enough. Without areas the notice matches no tile.
    return this.coverages.some((coverage) => coverage.overlaps(quadId, tilingScheme));
  }
}
