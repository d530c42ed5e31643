import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/**
 * Returns where flat ground lies under a model of which nobody has said it, as a `groundBias`. Where a model has its height
 * 0, there is its ground; else at its lowest point. At sea level the ground would be far below most models.
 */
export function findGroundHeight(varnix: VarnixConnection, globeMode: GlobeMode): number {
  const { center, low, high } = varnix.projectExtents;
  const z = low.z <= 0 && high.z >= 0 ? 0 : low.z;
  // A plane is put at a height of the model, a globe above the ellipsoid.
  if (globeMode === GlobeMode.Plane) return z;
  return varnix.spatialToCartographicFromEcef({ x: center.x, y: center.y, z }).height;
}
