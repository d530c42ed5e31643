import { CoordinateSystem } from "./CoordinateSystem.ts";
import { CRS } from "./CRS.ts";
import { Operation } from "./Operation.ts";
import { Proj4Projection } from "./Proj4Projection.ts";
import { Registry } from "./Registry.ts";

/** A coordinate system as registries describe it. */
export interface CRSDefinition {
  readonly name: string;
  /** In the notation of `proj4`. */
  readonly proj4: string;
}

const wgs84 = "+proj=longlat +datum=WGS84 +no_defs";

/**
 * Makes a system from its definition in a registry, and adds it to our own. It counts as projected from WGS 84, since
 * `proj4` sees to its datum too. Heights have the same unit as the other coordinates, unless those are angles.
 */
export function createKnownCRS(code: number, { name, proj4 }: CRSDefinition): CRS {
  const base = Registry.getCRS(CRS.WGS84_2D_CRS_CODE);
  const method = new Proj4Projection(name, proj4, wgs84);
  const projection = new Operation(0, name, Operation.CONVERSION, code, base.getCode(), 0, method);
  const crs = new CRS(code, name, 0, CRS.PROJECTED, 0, undefined, base, projection);
  projection.setCRSs(crs, base);
  const unit = /\+units=us-ft/.test(proj4) ? 9003 : /\+units=ft/.test(proj4) ? 9002 : undefined;
  // The projection has the right units for x and y already.
  const z = { order: 3, unit: unit === undefined ? undefined : Registry.getUnit(unit) };
  const [x, y] = [{ order: 1 }, { order: 2 }];
  if (unit !== undefined) crs.coordinateSystem = new CoordinateSystem([x, y, z], { x, y, z });
  Registry.addCRS(crs);
  return crs;
}
