/** A coordinate system as registries describe it. */
export interface CoordinateSystemDefinition {
  readonly name: string;
  /** In the notation of `proj4`. */
  readonly proj4: string;
  /** Whether its datum lies otherwise in each region: by up to 80 m. */
  readonly dependsOnPlace?: boolean;
}
