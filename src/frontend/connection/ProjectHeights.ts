import type { Cartographic } from "#common/geo/Cartographic.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

/** Knows the terrain. */
export interface ElevationProvider {
  /** The height of the ground in metres: above the ellipsoid, or above the sea when `isGeodetic` is false. */
  getHeight(place: Cartographic, isGeodetic?: boolean): Promise<number>;
  /** Heights at places all over an area, which has longitudes as x and latitudes as y, in degrees. */
  getHeights?(area: Range2d): Promise<readonly number[] | undefined>;
}

/** Knows the shape of the sea. */
export interface GeoidProvider {
  /** How far the ellipsoid lies above the sea level, in metres. */
  getGeodeticToSeaLevelOffset(place: Cartographic): Promise<number>;
}

/** Where heights come from. Apps with maps set both, through `VarnixApp`. */
export const heightProviders: { elevation?: ElevationProvider; geoid?: GeoidProvider } = {};

/** The heights at the middle of a project, each asked for when it is first needed. */
export class ProjectHeights {
  private readonly varnix: VarnixConnection;
  private known = new Map<string, number | "pending">();

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
    // What is still asked for goes into the former map.
    const forget = () => {
      this.known = new Map();
    };
    varnix.onEcefLocationChanged.addListener(forget);
    varnix.onProjectExtentsChanged.addListener(forget);
  }

  get projectCenterAltitude(): number | undefined {
    return this.get("altitude", async (place) => heightProviders.elevation?.getHeight(place));
  }

  get geodeticToSeaLevel(): number | undefined {
    return this.get("seaLevel", async (place) => heightProviders.geoid?.getGeodeticToSeaLevelOffset(place));
  }

  private get(name: string, query: (place: Cartographic) => Promise<number | undefined>): number | undefined {
    const { varnix, known } = this;
    const height = known.get(name);
    if (height !== undefined) return height === "pending" ? undefined : height;
    if (!varnix.isGeoLocated) {
      known.set(name, 0);
      return 0;
    }
    known.set(name, "pending");
    query(varnix.spatialToCartographicFromEcef(varnix.projectExtents.center)).then(
      (found) => {
        known.set(name, found ?? 0);
        varnix.onMapElevationLoaded.raiseEvent(varnix);
      },
      (error: unknown) => {
        Logger.logWarning(FrontendLoggerCategory.VarnixConnection, `A height can't be found out: ${error}`);
        known.set(name, 0);
      },
    );
    return undefined;
  }
}
