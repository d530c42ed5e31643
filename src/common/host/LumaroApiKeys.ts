/** Keys of the services that the product uses. They are secrets: never log one in the clear. */
export interface LumaroApiKeys {
  /** Product analytics. */
  readonly amplitudeKey?: string;
  /** Map imagery. */
  readonly bingMapsKey?: string;
  /** Telemetry. */
  readonly instrumentalKey?: string;
  /** Feature flags. */
  readonly launchDarklyKey?: string;
  /** Terrain and 3D tiles. */
  readonly orreryIonKey?: string;
}

export const lumaroApiKeyNames = [
  "amplitudeKey",
  "bingMapsKey",
  "instrumentalKey",
  "launchDarklyKey",
  "orreryIonKey",
] as const satisfies readonly (keyof LumaroApiKeys)[];
