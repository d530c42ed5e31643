/** What heights of terrain are measured from. The numbers are stored in display styles. */
export const TerrainHeightOriginMode = {
  /** The WGS84 ellipsoid. */
  Geodetic: 0,
  /** Mean sea level. */
  Geoid: 1,
  /** The ground at the project's centre. */
  Ground: 2,
} as const;
export type TerrainHeightOriginMode = (typeof TerrainHeightOriginMode)[keyof typeof TerrainHeightOriginMode];

/** The JSON form of `TerrainSettings`. What is left out has its default. */
export interface TerrainProps {
  readonly providerName?: string;
  readonly dataSource?: string;
  readonly exaggeration?: number;
  readonly applyLighting?: boolean;
  readonly heightOrigin?: number;
  readonly heightOriginMode?: TerrainHeightOriginMode;
  readonly nonLocatable?: boolean;
}

const defaultProvider = "OrreryWorldTerrain";

/** The shape of the ground under a background map. Immutable. */
export class TerrainSettings {
  /** The name that the source of terrain is registered under. */
  readonly providerName: string;
  /** Which of the provider's terrains; its usual one when empty. */
  readonly dataSource: string;
  /** How many times the real heights are shown. */
  readonly exaggeration: number;
  readonly applyLighting: boolean;
  /** Where the height 0 of the terrain is put, in metres from what `heightOriginMode` says. */
  readonly heightOrigin: number;
  readonly heightOriginMode: TerrainHeightOriginMode;
  /** Tools can't pick the ground. */
  readonly nonLocatable: boolean;

  static readonly defaults: TerrainSettings = new TerrainSettings({});

  private constructor(json: TerrainProps) {
    const { exaggeration, heightOrigin, heightOriginMode } = json;
    this.providerName = json.providerName ?? defaultProvider;
    this.dataSource = json.dataSource ?? "";
    this.exaggeration = typeof exaggeration === "number" ? Math.min(Math.max(exaggeration, 0.1), 100) : 1;
    this.applyLighting = json.applyLighting === true;
    this.heightOrigin = typeof heightOrigin === "number" ? heightOrigin : 0;
    this.heightOriginMode =
      Object.values(TerrainHeightOriginMode).find((mode) => mode === heightOriginMode) ??
      TerrainHeightOriginMode.Geodetic;
    this.nonLocatable = json.nonLocatable === true;
  }

  static fromJSON(json?: TerrainProps): TerrainSettings {
    return json ? new TerrainSettings(json) : TerrainSettings.defaults;
  }

  clone(changes?: TerrainProps): TerrainSettings {
    return changes ? new TerrainSettings({ ...this.toJSON(), ...changes }) : this;
  }

  equals(other: TerrainSettings): boolean {
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  /** Leaves out values that are the default. */
  toJSON(): TerrainProps {
    return {
      ...(this.providerName !== defaultProvider && { providerName: this.providerName }),
      ...(this.dataSource !== "" && { dataSource: this.dataSource }),
      ...(this.exaggeration !== 1 && { exaggeration: this.exaggeration }),
      ...(this.applyLighting && { applyLighting: true }),
      ...(this.heightOrigin !== 0 && { heightOrigin: this.heightOrigin }),
      ...(this.heightOriginMode !== TerrainHeightOriginMode.Geodetic && { heightOriginMode: this.heightOriginMode }),
      ...(this.nonLocatable && { nonLocatable: true }),
    };
  }
}
