import type { Varnix } from "#common/element/Varnix.ts";
import { type BackgroundMapSettings, GlobeMode } from "./BackgroundMapSettings.ts";

/** How high above the ellipsoid a model has its height 0, in metres; `undefined` for one without a place on the earth. */
export function getBaseHeight(varnix: Varnix): number | undefined {
  const { x, y } = varnix.projectExtents.center;
  return varnix.isGeoLocated ? varnix.spatialToCartographicFromEcef({ x, y, z: 0 }).height : undefined;
}

/** Keeps flat ground where it lies in a model, when the base height of that changes. */
export function moveGround(
  settings: BackgroundMapSettings,
  before: number | undefined,
  after: number | undefined,
): BackgroundMapSettings {
  const { groundBias, globeMode } = settings;
  // A plane is put at a height of the model.
  if (before === undefined || after === undefined || globeMode === GlobeMode.Plane) return settings;
  // At 0 it is that of the model only if that stood there: otherwise nobody has said where it lies.
  const isOfModel = groundBias !== 0 || Math.abs(before) < 1;
  return isOfModel ? settings.clone({ groundBias: groundBias + after - before }) : settings;
}
