import type { CoordinateSystemDefinition } from "#common/geo/CoordinateSystemDefinition.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { RealityDataAccess } from "./RealityDataAccess.ts";
import type { RealityDataSourceProviderRegistry } from "./RealityDataSourceProviderRegistry.ts";

/** What reality data need of the app. `VarnixApp` sets it when it starts. */
export const realityServices: {
  sourceProviders?: RealityDataSourceProviderRegistry;
  /** The service that keeps reality data of projects. */
  access?: RealityDataAccess;
  /** Resolves to an empty text when no user is signed in. */
  getAccessToken?: () => Promise<string>;
  /** Where the assets of the Orrery service are, without a slash at the end. */
  orreryUrl?: string;
  /**
   * Finds a coordinate system by its code in the EPSG registry, or one of longitude and latitude by its name. The place is
   * where it will be used, in degrees; the middle of its area without one.
   */
  findCoordinateSystem?: (system: number | string, place?: XAndY) => Promise<CoordinateSystemDefinition | undefined>;
} = {};
