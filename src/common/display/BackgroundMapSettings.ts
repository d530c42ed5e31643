import { BackgroundMapProvider, BackgroundMapType } from "./BackgroundMapProvider.ts";
import { type PlanarClipMaskProps, PlanarClipMaskSettings } from "./PlanarClipMaskSettings.ts";
import { type TerrainProps, TerrainSettings } from "./TerrainSettings.ts";

/** The shape of the earth in a view. The numbers are stored in display styles. */
export const GlobeMode = {
  Ellipsoid: 0,
  /** A plane through the project. */
  Plane: 1,
} as const;
export type GlobeMode = (typeof GlobeMode)[keyof typeof GlobeMode];

/** The JSON form of `BackgroundMapSettings`. What is left out has its default. */
export interface BackgroundMapProps {
  readonly groundBias?: number | undefined;
  readonly applyTerrain?: boolean | undefined;
  readonly transparency?: number | false | undefined;
  readonly globeMode?: GlobeMode | undefined;
  readonly useDepthBuffer?: boolean | undefined;
  readonly nonLocatable?: boolean | undefined;
  readonly terrainSettings?: TerrainProps | undefined;
  readonly planarClipMask?: PlanarClipMaskProps | undefined;
}

/** As it is stored in models: older versions kept here what map is shown. */
export interface PersistentBackgroundMapProps extends BackgroundMapProps {
  readonly providerName?: string | undefined;
  readonly providerData?: { readonly mapType?: BackgroundMapType } | undefined;
}

/** How the map of the earth is put under the models of a view. What it shows is in `MapImagerySettings`. Immutable. */
export class BackgroundMapSettings {
  /** The height of the map without terrain, in metres. */
  readonly groundBias: number;
  readonly applyTerrain: boolean;
  /** From 0 to 1; `false` for a map that is as transparent as its pictures. */
  readonly transparency: number | false;
  readonly globeMode: GlobeMode;
  /** The map hides what is below it. */
  readonly useDepthBuffer: boolean;
  readonly terrainSettings: TerrainSettings;
  /** What cuts holes into the map. */
  readonly planarClipMask: PlanarClipMaskSettings;
  private readonly isLocatable: boolean;
  /** Only for styles of older versions. */
  private readonly provider: BackgroundMapProvider;

  static readonly defaults: BackgroundMapSettings = new BackgroundMapSettings();

  constructor(props: PersistentBackgroundMapProps = {}) {
    const { transparency } = props;
    this.groundBias = typeof props.groundBias === "number" ? props.groundBias : 0;
    this.applyTerrain = props.applyTerrain === true;
    this.transparency = typeof transparency === "number" ? Math.min(Math.max(transparency, 0), 1) : false;
    this.globeMode = props.globeMode === GlobeMode.Plane ? GlobeMode.Plane : GlobeMode.Ellipsoid;
    this.useDepthBuffer = props.useDepthBuffer === true;
    this.isLocatable = props.nonLocatable !== true;
    this.terrainSettings = TerrainSettings.fromJSON(props.terrainSettings);
    this.planarClipMask = PlanarClipMaskSettings.fromJSON(props.planarClipMask);
    this.provider = new BackgroundMapProvider({ name: props.providerName, type: props.providerData?.mapType });
  }

  static fromJSON(json?: BackgroundMapProps): BackgroundMapSettings {
    return new BackgroundMapSettings(json ?? {});
  }

  static fromPersistentJSON(json?: PersistentBackgroundMapProps): BackgroundMapSettings {
    return new BackgroundMapSettings(json ?? {});
  }

  /** Whether tools can pick the map. */
  get locatable(): boolean {
    return this.isLocatable && !(this.applyTerrain && this.terrainSettings.nonLocatable);
  }

  /** A copy with other values. Members that are `undefined` stay as they are; the provider always does. */
  clone(changes?: BackgroundMapProps): BackgroundMapSettings {
    if (!changes) return this;
    return new BackgroundMapSettings({
      groundBias: changes.groundBias ?? this.groundBias,
      transparency: changes.transparency ?? this.transparency,
      useDepthBuffer: changes.useDepthBuffer ?? this.useDepthBuffer,
      globeMode: changes.globeMode ?? this.globeMode,
      applyTerrain: changes.applyTerrain ?? this.applyTerrain,
      nonLocatable: changes.nonLocatable ?? !this.isLocatable,
      terrainSettings: this.terrainSettings.clone(changes.terrainSettings).toJSON(),
      planarClipMask: this.planarClipMask.clone(changes.planarClipMask).toJSON(),
      providerName: this.provider.name,
      providerData: { mapType: this.provider.type },
    });
  }

  equals(other: BackgroundMapSettings): boolean {
    return (
      this === other ||
      (this.groundBias === other.groundBias &&
        this.useDepthBuffer === other.useDepthBuffer &&
        this.transparency === other.transparency &&
        this.globeMode === other.globeMode &&
        this.isLocatable === other.isLocatable &&
        this.applyTerrain === other.applyTerrain &&
        this.terrainSettings.equals(other.terrainSettings) &&
        this.planarClipMask.equals(other.planarClipMask) &&
        this.provider.equals(other.provider))
    );
  }

  /** Leaves out values that are the default. */
  toJSON(): BackgroundMapProps {
    const terrainSettings = this.terrainSettings.toJSON();
    return {
      ...(this.groundBias !== 0 && { groundBias: this.groundBias }),
      ...(this.applyTerrain && { applyTerrain: true }),
      ...(this.transparency !== false && { transparency: this.transparency }),
      ...(this.globeMode !== GlobeMode.Ellipsoid && { globeMode: this.globeMode }),
      ...(this.useDepthBuffer && { useDepthBuffer: true }),
      ...(!this.isLocatable && { nonLocatable: true }),
      ...(Object.keys(terrainSettings).length > 0 && { terrainSettings }),
      ...(this.planarClipMask.isValid && { planarClipMask: this.planarClipMask.toJSON() }),
    };
  }

  /** `toJSON` with what older versions kept here. */
  toPersistentJSON(): PersistentBackgroundMapProps {
    const { name, type } = this.provider;
    return {
      ...this.toJSON(),
      ...(name !== BackgroundMapProvider.defaultName && { providerName: name }),
      ...(type !== BackgroundMapType.Hybrid && { providerData: { mapType: type } }),
    };
  }
}
