import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";

/** Returns whether north is up when a model is seen from above, more or less. It isn't known without a place on the earth. */
export function isNorthUp(model: VarnixConnection): boolean {
  if (!model.isGeoLocated) return false;
  const { center } = model.projectExtents;
  const here = model.spatialToCartographicFromEcef(center);
  const there = model.spatialToCartographicFromEcef({ x: center.x, y: center.y + 1000, z: center.z });
  const north = there.latitude - here.latitude;
  const east = (there.longitude - here.longitude) * Math.cos(here.latitude);
  return north > 2 * Math.abs(east);
}
