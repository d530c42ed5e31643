import type { ElevationProvider } from "#frontend/connection/ProjectHeights.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";

/** How far around the project the ground counts, in metres. */
const margin = 1000;

/** Resolves to the heights between which the ground in and around a project lies; null when nobody knows them. */
export async function getHeightRange(provider: ElevationProvider, varnix: VarnixConnection): Promise<Range1d> {
  const heights = varnix.isGeoLocated ? await provider.getHeights?.(getArea(varnix, margin)) : undefined;
  return Range1d.createArray(heights ?? []);
}

/** Resolves to the mean height of the ground in a project; 0 when nobody knows it. */
export async function getHeightAverage(provider: ElevationProvider, varnix: VarnixConnection): Promise<number> {
  const heights = (varnix.isGeoLocated && (await provider.getHeights?.(getArea(varnix, 0)))) || [];
  return heights.length === 0 ? 0 : heights.reduce((sum, height) => sum + height, 0) / heights.length;
}

/** Returns the longitudes and latitudes of a project, in degrees. */
function getArea(varnix: VarnixConnection, expansion: number): Range2d {
  const extents = varnix.projectExtents.clone();
  extents.expandInPlace(expansion);
  const places = extents.corners().map((corner) => varnix.spatialToCartographicFromEcef(corner));
  return Range2d.createArray(places.map(({ longitudeDegrees: x, latitudeDegrees: y }) => ({ x, y })));
}
