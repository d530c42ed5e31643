/*
 * Shows one layer of a Web Map Tile Service, whose tiles are ready-made on a fixed grid.
 * Initialization reads the capabilities, picks a grid that matches the map and a style for each
 * layer, and then settles which layer is displayed. The name of that layer is the key by which
 * tile addresses, child tiles and zoom limits find their data. Addresses come from the server's
 * template if it has a usable one, otherwise from a query. The format object at the end checks a
 * source and lists the layers that fit the map's grid.
 */
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { ServerError } from "#common/rpc/ServerError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { getFailureStatus, reportFailure } from "#frontend/maps/imagery/failures.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { MapLayerImageryProvider } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { WmsUtilities } from "./WmsUtilities.ts";
import {
  type TileMatrixSet,
  type TileMatrixSetLimits,
  WmtsCapabilities,
  type WmtsLayer,
  type WmtsStyle,
} from "./WmtsCapabilities.ts";

/** A set of tiles, and which of them a layer has. */
export interface TileMatrixSetAndLimits {
  readonly tileMatrixSet: TileMatrixSet;
  /**
   * Empty when the layer states no limits, which means that no tile of the set is ruled out.
   */
  readonly limits: readonly TileMatrixSetLimits[];
}

/**
 * A template without one of these would give the same address for different tiles.
 */
const templateVariables = ["{TileMatrix}", "{TileCol}", "{TileRow}"];

/** Gets the ready tiles of a WMTS. */
export class WmtsMapLayerImageryProvider extends MapLayerImageryProvider {
  /**
   * Key into `preferredSets`, `preferredStyles` and the layers. `resourceUrl` and the zoom limits
   * are worked out from it once, so they don't follow a later change by themselves.
   */
  displayedLayerName = "";
  private readonly baseUrl: string;
  private capabilities: WmtsCapabilities | undefined;
  /**
   * Keyed by layer identifier. A layer without a set that matches the map's grid has no entry.
   */
  private readonly preferredSets = new Map<string, TileMatrixSetAndLimits>();
  private readonly preferredStyles = new Map<string, WmtsStyle>();
  /**
   * When undefined, `constructUrl` asks by query instead.
   */
  private resourceUrl: string | undefined;

  constructor(settings: ImageMapLayerSettings) {
    super(settings, true);
    this.baseUrl = WmsUtilities.getBaseUrl(settings.url);
  }

  override async initialize(): Promise<void> {
    const { userName: user, password } = this._settings;
    const url = this.appendCustomParams(WmsUtilities.getCapabilitiesUrl(this.baseUrl, "WMTS"));
    try {
      // Credentials are sent only when both parts are filled in; a user name alone counts as none.
      this.capabilities = await WmtsCapabilities.create(url, user && password ? { user, password } : undefined);
    } catch (error) {
      return reportFailure(this, error);
    }
    // The order matters: the range and the template are read from the displayed layer, so
    // `initDisplayedLayer` must run before both.
    this.initPreferredTileMatrixSet();
    this.initPreferredStyle();
    this.initDisplayedLayer();
    this.initCartoRange();
    this.initResourceUrl();
    // This looks at all layers, not just the displayed one. It stands outside the `try`, so the
    // error rejects `initialize` and doesn't go through `reportFailure`.
    if (this.preferredSets.size === 0 || this.preferredStyles.size === 0)
      throw new ServerError(
        VarnixStatus.ValidationFailed,
        `No layer of ${this.baseUrl} has tiles that the map can show`,
      );
    const set = this.getDisplayedTileMatrixSetAndLimits()?.tileMatrixSet;
    if (set) {
      // Levels come from the scales, not from the names of the matrices. A scale denominator of
      // about 139,770,566 is a quarter of that of level 0, so it is level 2.
      this.minimumZoomLevel = Math.min(...set.mapLevels);
      this.maximumZoomLevel = Math.max(...set.mapLevels);
    }
  }

  initPreferredTileMatrixSet(): void {
    const compatible = this.capabilities?.contents?.getGoogleMapsCompatibleTileMatrixSet() ?? [];
    for (const { identifier, tileMatrixSetLinks } of this.layers)
      for (const { tileMatrixSet: name, tileMatrixSetLimits: limits } of tileMatrixSetLinks) {
        const tileMatrixSet = compatible.find((set) => set.identifier === name);
        // The first matching link of a layer wins; later ones don't replace it.
        if (tileMatrixSet && !this.preferredSets.has(identifier))
          this.preferredSets.set(identifier, { tileMatrixSet, limits });
      }
  }

  /** The default one, else the first. */
  initPreferredStyle(): void {
    for (const { identifier, styles } of this.layers) {
      const style = styles.find(({ isDefault }) => isDefault) ?? styles.at(0);
      // A layer without styles gets no entry. Its queries then leave the style out, and a template
      // gets an empty one.
      if (style) this.preferredStyles.set(identifier, style);
    }
  }

  initDisplayedLayer(): void {
    const { subLayers } = this._settings;
    // Only one layer is displayed, so further visible ones are ignored. With none visible the
    // first is taken, and without any sublayers the first layer of the capabilities.
    const chosen = subLayers.find(({ visible }) => visible) ?? subLayers.at(0);
    this.displayedLayerName = chosen?.name ?? this.layers.at(0)?.identifier ?? "";
  }

  initCartoRange(): void {
    const box = this.displayedLayer?.wsg84BoundingBox;
    if (!box) return;
    // A range that is already set grows to include the layer instead of being replaced.
    if (this.cartoRange) this.cartoRange.extendRange(box);
    else this.cartoRange = box;
  }

  initResourceUrl(): void {
    const resources = this.displayedLayer?.resourceUrls ?? [];
    const resource =
      resources.find(({ format }) => format.includes("png")) ?? resources.find(({ format }) => /jpe?g/.test(format));
    // A missing variable gives -1, as does a missing resource. Position 0 fails too, so each
    // variable must have something before it.
    const isUsable = templateVariables.every((variable) => (resource?.template.indexOf(variable) ?? -1) > 0);
    this.resourceUrl = isUsable ? resource?.template : undefined;
  }

  getDisplayedTileMatrixSetAndLimits(): TileMatrixSetAndLimits | undefined {
    return this.preferredSets.get(this.displayedLayerName);
  }

  override _generateChildIds(quadId: QuadId, resolveChildren: (ids: readonly QuadId[]) => void): void {
    const children = this.getPotentialChildIds(quadId);
    const displayed = this.getDisplayedTileMatrixSetAndLimits();
    // Limits are stated per matrix, and the children lie one level below `quadId`, so the matrix
    // of that level is the one to look up.
    const matrix = displayed?.tileMatrixSet.findMatrix(quadId.level + 1);
    const range = matrix && displayed?.limits.find(({ tileMatrix }) => tileMatrix === matrix.identifier)?.limits;
    // With limits of columns 2 to 5 and rows 1 to 3, the child at column 4, row 2 stays and one at
    // column 6 goes. Without a matrix or limits for the level all children stay.
    resolveChildren(range ? children.filter(({ column, row }) => range.containsXY(column, row)) : children);
  }

  override async constructUrl(row: number, column: number, zoomLevel: number): Promise<string> {
    const set = this.getDisplayedTileMatrixSetAndLimits()?.tileMatrixSet;
    const matrix = set?.findMatrix(zoomLevel)?.identifier;
    const style = this.preferredStyles.get(this.displayedLayerName)?.identifier;
    const dimensions = this.displayedLayer?.dimensions ?? [];
    if (this.resourceUrl !== undefined) {
      // Dimensions come last, so one with the name of a variable above replaces its value. If no
      // matrix fits the level, the level itself serves as its name.
      const values = {
        "{TileMatrixSet}": set?.identifier ?? "",
        "{TileMatrix}": matrix ?? String(zoomLevel),
        "{TileCol}": String(column),
        "{TileRow}": String(row),
        "{Style}": style ?? "",
        "{style}": style ?? "",
        ...Object.fromEntries(dimensions.map(({ identifier, value }) => [`{${identifier}}`, value])),
      };
      let url = this.resourceUrl;
      // Each variable is replaced once, at its first place. The closing brace keeps "{TileMatrix}"
      // from matching inside "{TileMatrixSet}".
      for (const [variable, value] of Object.entries(values))
        url = url.replace(variable, () => encodeURIComponent(value));
      return this.appendCustomParams(url);
    }
    // A query has no fallback for the matrix, unlike a template, so a level outside the set gives
    // an empty address.
    if (!set || matrix === undefined) return "";
    // The keys for the tile's place follow the dimensions, so a dimension of the same name can't
    // override them.
    const parameters = Object.entries({
      Service: "WMTS",
      Version: "1.0.0",
      Request: "GetTile",
      Format: this.format,
      layer: this.displayedLayerName,
      ...(style !== undefined && { style }),
      ...Object.fromEntries(dimensions.map(({ identifier, value }) => [identifier, value])),
      TileMatrixSet: set.identifier,
      TileMatrix: matrix,
      TileCol: column,
      TileRow: row,
    }).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
    return this.appendCustomParams(WmsUtilities.joinQuery(this.baseUrl, parameters.join("&")));
  }

  /** PNG where the layer has it. */
  private get format(): string {
    const formats = this.displayedLayer?.formats ?? [];
    // The same preference as for templates. PNG is asked for even if the layer lists neither PNG
    // nor JPEG.
    return (
      formats.find((format) => format.includes("png")) ?? formats.find((format) => /jpe?g/.test(format)) ?? "image/png"
    );
  }

  private get layers(): readonly WmtsLayer[] {
    return this.capabilities?.contents?.layers ?? [];
  }

  private get displayedLayer(): WmtsLayer | undefined {
    return this.layers.find(({ identifier }) => identifier === this.displayedLayerName);
  }
}

export const WmtsMapLayerFormat = createMapLayerFormat({
  formatId: "WMTS",
  createImageryProvider: (settings) => new WmtsMapLayerImageryProvider(settings),
  async validate({ source }) {
    const credentials = { user: source.userName, password: source.password };
    try {
      const url = WmsUtilities.getCapabilitiesUrl(WmsUtilities.getBaseUrl(source.url), "WMTS");
      const { contents } = await WmtsCapabilities.create(url, credentials);
      // Without contents the set is built from undefined and is empty, so the source ends as
      // `InvalidTileTree`.
      const usable = new Set(contents?.getGoogleMapsCompatibleTileMatrixSet().map(({ identifier }) => identifier));
      // One link to a matching set is enough, since `initPreferredTileMatrixSet` skips the others.
      const layers = (contents?.layers ?? []).filter(({ tileMatrixSetLinks }) =>
        tileMatrixSetLinks.some(({ tileMatrixSet }) => usable.has(tileMatrixSet)),
      );
      if (layers.length === 0) return { status: MapLayerSourceStatus.InvalidTileTree };
      // One at a time is shown.
      const subLayers = layers.map(({ identifier, title }, id) => ({
        name: identifier,
        title: title ?? identifier,
        visible: id === 0,
        id,
      }));
      return { status: MapLayerSourceStatus.Valid, subLayers };
    } catch (error) {
      return { status: getFailureStatus(error, credentials) };
    }
  },
});
