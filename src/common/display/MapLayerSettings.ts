import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { BackgroundMapProvider, type BackgroundMapProviderProps, BackgroundMapType } from "./BackgroundMapProvider.ts";
import { type MapSubLayerProps, MapSubLayerSettings, type SubLayerId } from "./MapSubLayerSettings.ts";

/** What all kinds of map layers have in their JSON. */
export interface CommonMapLayerProps {
  readonly name?: string | undefined;
  readonly visible?: boolean | undefined;
  readonly transparency?: number | undefined;
  readonly transparentBackground?: boolean | undefined;
}

/** A query parameter that identifies the user to a service. */
export interface MapLayerKey {
  readonly key: string;
  readonly value: string;
}

/** Values that only some formats know. */
export type MapLayerProviderProperties = Readonly<Record<string, string | number | boolean | readonly unknown[]>>;

/** The JSON form of `ImageMapLayerSettings`. */
export interface ImageMapLayerProps extends CommonMapLayerProps {
  readonly formatId?: string | undefined;
  readonly url?: string | undefined;
  readonly subLayers?: readonly MapSubLayerProps[] | undefined;
  readonly queryParams?: Readonly<Record<string, string>> | undefined;
  readonly properties?: MapLayerProviderProperties | undefined;
  /** Read, but never written. */
  readonly accessKey?: MapLayerKey | undefined;
}

/** What a model is draped over. The numbers are stored in display styles. */
export const ModelMapLayerDrapeTarget = {
  /** The background map. */
  Globe: 1,
  RealityData: 2,
  /** The models of the view. */
  Varnix: 3,
} as const;
export type ModelMapLayerDrapeTarget = (typeof ModelMapLayerDrapeTarget)[keyof typeof ModelMapLayerDrapeTarget];

/** The JSON form of `ModelMapLayerSettings`. */
export interface ModelMapLayerProps extends CommonMapLayerProps {
  readonly modelId: Id64String;
  readonly drapeTarget?: ModelMapLayerDrapeTarget | undefined;
}

export type MapLayerProps = ImageMapLayerProps | ModelMapLayerProps;

/** One layer of a map. Immutable, except for what isn't stored. */
export abstract class MapLayerSettings {
  readonly name: string;
  readonly visible: boolean;
  /** From 0, opaque, to 1. */
  readonly transparency: number;
  /** Pixels without content let the layers below through. */
  readonly transparentBackground: boolean;

  protected constructor(json: CommonMapLayerProps) {
    this.name = json.name ?? "";
    this.visible = json.visible !== false;
    this.transparency = typeof json.transparency === "number" ? Math.min(Math.max(json.transparency, 0), 1) : 0;
    this.transparentBackground = json.transparentBackground !== false;
  }

  /** Whether it has sub-layers, and none is visible. */
  get allSubLayersInvisible(): boolean {
    return false;
  }

  abstract clone(changes: Partial<MapLayerProps>): MapLayerSettings;
  abstract toJSON(): MapLayerProps;

  /** Whether both are drawn the same. */
  displayMatches(other: MapLayerSettings): boolean {
    return (
      this.name === other.name &&
      this.visible === other.visible &&
      this.transparency === other.transparency &&
      this.transparentBackground === other.transparentBackground
    );
  }

  protected commonToJSON(): CommonMapLayerProps {
    return {
      name: this.name,
      visible: this.visible,
      ...(this.transparency !== 0 && { transparency: this.transparency }),
      ...(!this.transparentBackground && { transparentBackground: false }),
    };
  }
}

/** Pictures of a map service. */
export class ImageMapLayerSettings extends MapLayerSettings {
  /** The kind of service, such as "WMS". */
  readonly formatId: string;
  readonly url: string;
  readonly accessKey?: MapLayerKey;
  readonly subLayers: readonly MapSubLayerSettings[];
  /** Sent with each request, and stored. */
  readonly savedQueryParams?: Readonly<Record<string, string>>;
  /** Sent with each request, but not stored. */
  unsavedQueryParams?: Readonly<Record<string, string>>;
  readonly properties?: MapLayerProviderProperties;
  /** Not stored. */
  userName?: string;
  /** Not stored. */
  password?: string;

  constructor(json: ImageMapLayerProps) {
    super(json);
    this.formatId = json.formatId ?? "";
    this.url = json.url ?? "";
    if (json.accessKey) this.accessKey = json.accessKey;
    if (json.queryParams) this.savedQueryParams = { ...json.queryParams };
    if (json.properties) this.properties = { ...json.properties };
    const subLayers = readRecords(json.subLayers).map((subLayer) => MapSubLayerSettings.fromJSON(subLayer));
    this.subLayers = subLayers.filter((subLayer) => subLayer !== undefined);
  }

  static fromJSON(json: ImageMapLayerProps): ImageMapLayerSettings {
    return new ImageMapLayerSettings(json);
  }

  /** The name of a kind of background map, for people. */
  static mapTypeName(type: BackgroundMapType): string {
    if (type === BackgroundMapType.Street) return "Streets";
    return type === BackgroundMapType.Aerial ? "Aerial Imagery" : "Aerial Imagery with labels";
  }

  override get allSubLayersInvisible(): boolean {
    return this.subLayers.length > 0 && !this.subLayers.some((subLayer) => subLayer.visible && subLayer.isNamed);
  }

  /** User name, password and query parameters that aren't stored stay. */
  override clone(changes: Partial<ImageMapLayerProps>): ImageMapLayerSettings {
    return this.copyUnsavedTo(new ImageMapLayerSettings(this.cloneProps(changes)));
  }

  /** The JSON of a copy with other values. Members that are `undefined` stay as they are. */
  cloneProps(changes: Partial<ImageMapLayerProps>): ImageMapLayerProps {
    return {
      name: changes.name ?? this.name,
      visible: changes.visible ?? this.visible,
      transparency: changes.transparency ?? this.transparency,
      transparentBackground: changes.transparentBackground ?? this.transparentBackground,
      formatId: changes.formatId ?? this.formatId,
      url: changes.url ?? this.url,
      accessKey: changes.accessKey ?? this.accessKey,
      subLayers: changes.subLayers ?? this.subLayers.map((subLayer) => subLayer.toJSON()),
      queryParams: changes.queryParams ?? this.savedQueryParams,
      properties: changes.properties ?? this.properties,
    };
  }

  override displayMatches(other: MapLayerSettings): boolean {
    return (
      other instanceof ImageMapLayerSettings &&
      super.displayMatches(other) &&
      this.url === other.url &&
      this.formatId === other.formatId &&
      this.userName === other.userName &&
      this.password === other.password &&
      JSON.stringify(this.collectQueryParams()) === JSON.stringify(other.collectQueryParams()) &&
      JSON.stringify(this.properties) === JSON.stringify(other.properties) &&
      this.subLayers.length === other.subLayers.length &&
      this.subLayers.every((subLayer, i) => subLayer.displayMatches(other.subLayers[i]))
    );
  }

  setCredentials(userName?: string, password?: string): void {
    if (userName === undefined) delete this.userName;
    else this.userName = userName;
    if (password === undefined) delete this.password;
    else this.password = password;
  }

  /** All parameters that are sent with requests. Those that aren't stored count first. */
  collectQueryParams(): Readonly<Record<string, string>> {
    return { ...this.savedQueryParams, ...this.unsavedQueryParams };
  }

  subLayerById(id?: SubLayerId): MapSubLayerSettings | undefined {
    return id === undefined ? undefined : this.subLayers.find((subLayer) => subLayer.id === id);
  }

  /** Whether a sub-layer is visible itself, and not hidden by a group. */
  isSubLayerVisible(subLayer: MapSubLayerSettings): boolean {
    return subLayer.visible && !this.hasInvisibleAncestors(subLayer);
  }

  /** Whether a group hides a sub-layer. A parent that is a layer itself doesn't. */
  hasInvisibleAncestors(subLayer?: MapSubLayerSettings): boolean {
    const visited = new Set<MapSubLayerSettings>();
    let parent = this.subLayerById(subLayer?.parent);
    while (parent && !visited.has(parent)) {
      if (!parent.visible && !parent.isNamed) return true;
      visited.add(parent);
      parent = this.subLayerById(parent.parent);
    }
    return false;
  }

  /** `undefined` when the sub-layer has no list of children. */
  getSubLayerChildren(subLayer: MapSubLayerSettings): MapSubLayerSettings[] | undefined {
    return subLayer.children?.map((id) => this.subLayerById(id)).filter((child) => child !== undefined);
  }

  /** Leaves out user name, password and key. */
  override toJSON(): ImageMapLayerProps {
    return {
      ...this.commonToJSON(),
      url: this.url,
      formatId: this.formatId,
      ...(this.subLayers.length > 0 && { subLayers: this.subLayers.map((subLayer) => subLayer.toJSON()) }),
      ...(this.savedQueryParams && { queryParams: { ...this.savedQueryParams } }),
      ...(this.properties && { properties: structuredClone(this.properties) }),
    };
  }

  protected copyUnsavedTo<T extends ImageMapLayerSettings>(copy: T): T {
    copy.setCredentials(this.userName, this.password);
    if (this.unsavedQueryParams) copy.unsavedQueryParams = { ...this.unsavedQueryParams };
    return copy;
  }
}

/** A model that is draped over something. */
export class ModelMapLayerSettings extends MapLayerSettings {
  readonly modelId: Id64String;
  readonly drapeTarget: ModelMapLayerDrapeTarget;

  constructor(json: ModelMapLayerProps) {
    super(json);
    this.modelId = Id64.fromJSON(json.modelId);
    this.drapeTarget =
      Object.values(ModelMapLayerDrapeTarget).find((target) => target === json.drapeTarget) ??
      ModelMapLayerDrapeTarget.Globe;
  }

  static fromJSON(json: ModelMapLayerProps): ModelMapLayerSettings {
    return new ModelMapLayerSettings(json);
  }

  override clone(changes: Partial<ModelMapLayerProps>): ModelMapLayerSettings {
    return new ModelMapLayerSettings({ ...this.toJSON(), ...changes });
  }

  override displayMatches(other: MapLayerSettings): boolean {
    return (
      other instanceof ModelMapLayerSettings &&
      super.displayMatches(other) &&
      this.modelId === other.modelId &&
      this.drapeTarget === other.drapeTarget
    );
  }

  override toJSON(): ModelMapLayerProps {
    return { ...this.commonToJSON(), modelId: this.modelId, drapeTarget: this.drapeTarget };
  }
}

/** The JSON form of `BaseMapLayerSettings`. */
export interface BaseMapLayerProps extends ImageMapLayerProps {
  readonly provider?: BackgroundMapProviderProps | undefined;
}

/** The lowest layer of a map. */
export class BaseMapLayerSettings extends ImageMapLayerSettings {
  /** The well-known provider that serves the map. */
  readonly provider?: BackgroundMapProvider;

  constructor(json: BaseMapLayerProps) {
    super(json);
    if (json.provider) this.provider = BackgroundMapProvider.fromJSON(json.provider);
  }

  static override fromJSON(json: BaseMapLayerProps): BaseMapLayerSettings {
    return new BaseMapLayerSettings(json);
  }

  /** The format knows from `properties.mapType` which map to ask for. */
  static fromProvider(
    provider: BackgroundMapProvider,
    options: { readonly invisible?: boolean; readonly transparency?: number } = {},
  ): BaseMapLayerSettings {
    return new BaseMapLayerSettings({
      provider,
      name: ImageMapLayerSettings.mapTypeName(provider.type),
      formatId: provider.name === BackgroundMapProvider.defaultName ? "BingMaps" : provider.name,
      properties: { mapType: provider.type },
      transparentBackground: false,
      visible: options.invisible !== true,
      transparency: options.transparency,
    });
  }

  /** A copy that shows another map. */
  cloneWithProvider(provider: BackgroundMapProvider): BaseMapLayerSettings {
    return BaseMapLayerSettings.fromProvider(provider, { invisible: !this.visible, transparency: this.transparency });
  }

  /** A copy of another address or format has no provider. */
  override clone(changes: Partial<BaseMapLayerProps>): BaseMapLayerSettings {
    const isSameSource = changes.url === undefined && changes.formatId === undefined;
    const provider = changes.provider ?? (isSameSource ? this.provider : undefined);
    return this.copyUnsavedTo(new BaseMapLayerSettings({ ...this.cloneProps(changes), provider }));
  }

  override toJSON(): BaseMapLayerProps {
    return { ...super.toJSON(), ...(this.provider && { provider: this.provider.toJSON() }) };
  }
}

/** Reads either kind of layer. */
export function mapLayerFromJSON(json: MapLayerProps): ImageMapLayerSettings | ModelMapLayerSettings {
  return "modelId" in json ? ModelMapLayerSettings.fromJSON(json) : ImageMapLayerSettings.fromJSON(json);
}
