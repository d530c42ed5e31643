/*
 * Draws the ground, or layers over models, into a viewport as its display style asks, and answers
 * what lies at a place that was hit. For each frame, addToScene takes over changed layer settings,
 * picks the tree whose id fits the style, hands it the visible layers and lets the base class draw
 * it. The layer handler holds the trees of the layers, in which a position may be empty. Questions
 * about hits read the owner that was last picked, so they concern the tree on display and don't
 * create another one.
 */
import type { BackgroundMapSettings } from "#common/display/BackgroundMapSettings.ts";
import type { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import { ModelMapLayerDrapeTarget } from "#common/display/MapLayerSettings.ts";
import { PlanarClipMaskPriority } from "#common/display/PlanarClipMaskSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { heightProviders } from "#frontend/connection/ProjectHeights.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { LayerTileTreeHandler } from "#frontend/maps/reality/LayerTileTreeHandler.ts";
import { makeHTMLElement } from "#frontend/services/pageElements.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import { MaskingModels } from "#frontend/tiles/model/MaskingModels.ts";
import { PlanarClassification } from "#frontend/tiles/PlanarClassification.ts";
import type { SceneContext, SceneLayer } from "#frontend/tiles/SceneContext.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileGeometryCollector } from "#frontend/tiles/TileGeometryCollector.ts";
import { type TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import {
  type MapFeatureInfoOptions,
  type MapHit,
  type MapLayerFeatureInfo,
  type MapLayerInfoFromTileTree,
  MapTileTreeScaleRangeVisibility,
  type MapTreeReference,
} from "#frontend/view/mapServices.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import type { MapLayerTreeReference } from "./createMapLayerTreeReference.ts";
import { ImageryMapTileTree } from "./ImageryMapTileTree.ts";
import { LayerTileTreeReferenceHandler } from "./LayerTileTreeReferenceHandler.ts";
import type { MapTileTree } from "./MapTileTree.ts";
import { type MapTreeId, mapTreeSupplier } from "./mapTreeSupplier.ts";

/** Where no layer has a picture yet. */
const emptyColor = ColorDef.from(242, 240, 233);

/** How one viewport shows the ground with its layers, the layers over its models, or what is laid over reality models. */
export class MapTileTreeReference extends TileTreeReference implements MapTreeReference {
  /**
   * Its layer trees stand in drawing order, with the base layer first if there is one. An entry
   * can be undefined, so users have to check.
   */
  readonly layerHandler: LayerTileTreeReferenceHandler;
  private readonly style: DisplayStyleState;
  /**
   * Part of the tree's id, so two viewports don't share a tree, whose layers and eye differ from
   * one view to the other.
   */
  private readonly viewportId: number;
  private readonly maskingModels: MaskingModels;
  /**
   * Layers that come from models and are draped on the globe, as opposed to the pictures in
   * layerHandler.
   */
  private readonly modelLayers: LayerTileTreeHandler;
  private readonly classification = new PlanarClassification();
  private readonly role: MapTreeId["role"];
  /**
   * The settings that layerHandler was last given, kept to notice a change.
   */
  private imagery: MapImagerySettings | undefined;
  /**
   * The owner that treeOwner returned last; undefined until it is first asked.
   */
  private owner: TileTreeOwner<MapTileTree, MapTreeId> | undefined;
  private overrides: { readonly key: string; readonly value: FeatureOverrides } | undefined;

  constructor(style: DisplayStyleState, viewportId: number, role: MapTreeId["role"]) {
    super();
    this.style = style;
    this.viewportId = viewportId;
    this.maskingModels = new MaskingModels(this, style.varnix);
    this.modelLayers = new LayerTileTreeHandler(style.varnix, style, ModelMapLayerDrapeTarget.Globe);
    this.role = role;
    this.layerHandler = new LayerTileTreeReferenceHandler(style.varnix, role === "overlay");
    // Has to come last, as it needs the style, the role and the layer handler.
    this.updateLayers();
  }

  /** Follows the display style. */
  private updateLayers(): void {
    const { mapImagery } = this.style.settings;
    // Settings are compared by identity: a new object is taken over, while a change inside the
    // same object goes unnoticed.
    if (mapImagery === this.imagery) return;
    this.imagery = mapImagery;
    const { backgroundBase, backgroundLayers, overlayLayers } = mapImagery;
    this.layerHandler.setLayerSettings(backgroundBase, this.role === "overlay" ? overlayLayers : backgroundLayers);
  }

  override get treeOwner(): TileTreeOwner<MapTileTree, MapTreeId> {
    const { backgroundMap } = this.style.settings;
    // A difference in any of these values means another tree. Going from transparency 0 to 0.3
    // changes isTranslucent on an otherwise opaque background and so the tree; going from 0.3 to
    // 0.5 doesn't. While the elevation bias is unknown it counts as 0 here, so addToScene and
    // collectTileGeometry check it before they use the tree.
    const id: MapTreeId = {
      viewportId: this.viewportId,
      role: this.role,
      elevationBias: this.style.backgroundMapElevationBias ?? 0,
      globeMode: backgroundMap.globeMode,
      isTranslucent: this.role !== "background" || this.transparency > 0 || this.layerHandler.baseTransparent,
      // What is laid over reality models is seen from above alone.
      ...(backgroundMap.applyTerrain && this.role !== "drape" && { terrain: getTerrainId(backgroundMap) }),
    };
    const known = this.owner;
    // The id is built anew at each call, so it is compared by content. As long as nothing relevant
    // has changed, the owner stays the same.
    if (known && mapTreeSupplier.compareTileTreeIds(known.id, id) === 0) return known;
    this.owner = this.style.varnix.tiles.getTileTreeOwner(id, mapTreeSupplier);
    return this.owner;
  }

  /** Whether there is something to show. */
  private get isShown(): boolean {
    if (!this.style.viewFlags.backgroundMap || !this.style.varnix.isGeoLocated) return false;
    // An overlay without layers has nothing to draw, whereas the other roles still have their base
    // colour.
    return this.role !== "overlay" || this.layerHandler.layerTrees.length > 0;
  }

  private get transparency(): number {
    return this.style.settings.backgroundMap.transparency || 0;
  }

  override discloseTileTrees(trees: DisclosedTileTreeSet): void {
    if (!this.isShown) return;
    super.discloseTileTrees(trees);
    // Adds the trees of the layers, hidden ones included, and skips empty positions. A map that
    // isn't shown discloses nothing.
    for (const layer of this.layerHandler.layerTrees) layer?.discloseTileTrees(trees);
  }

  override get isLoadingComplete(): boolean {
    // A map that isn't shown has nothing to wait for. One whose elevation bias is unknown is still
    // loading, even if no tile has been requested.
    return !this.isShown || (this.style.backgroundMapElevationBias !== undefined && super.isLoadingComplete);
  }

  protected override get _isLoadingComplete(): boolean {
    // Hidden layers and empty positions count as complete: prepareTree doesn't load them, so
    // waiting for them might never end.
    return this.layerHandler.layerTrees.every((layer) => !isVisible(layer) || layer.isLoadingComplete);
  }

  /** Called when the viewport shows another view. */
  dispose(): void {
    this.classification.dispose();
  }

  override get castsShadows(): boolean {
    return false;
  }

  override get planarClipMaskPriority(): number {
    return PlanarClipMaskPriority.BackgroundMap;
  }

  override addToScene(context: SceneContext): void {
    // Comes before the tree is chosen, because the id depends on whether the base is transparent,
    // and an overlay is shown only if it has layers.
    this.updateLayers();
    // The height of the ground may still have to be found out.
    const tree =
      this.isShown && this.style.backgroundMapElevationBias !== undefined ? this.treeOwner.load() : undefined;
    // load() returns undefined until the tree is there. The layers are first asked for after that,
    // in prepareTree.
    if (!tree) return;
    // The tiles look for their pictures while they are drawn, so the tree must have its layers and
    // base colour before super.addToScene below.
    this.prepareTree(tree, context);
    const { planarClipMask } = this.style.settings.backgroundMap;
    // Models can cut holes into the background alone; the other roles are drawn without a mask.
    const mask = this.role === "background" ? this.maskingModels.find(context, planarClipMask) : undefined;
    this.classification.addToScene(context, tree.modelId, { ...(mask && { mask }) });
    const layer: SceneLayer = this.role === "overlay" ? "overlay" : this.groundLayer;
    context.withLayer(layer, () => super.addToScene(context));
  }

  /** Ground that hides nothing is drawn before the models. */
  private get groundLayer(): SceneLayer {
    return this.style.settings.backgroundMap.useDepthBuffer ? "foreground" : "background";
  }

  override createDrawArgs(context: SceneContext): TileDrawArgs | undefined {
    const args = super.createDrawArgs(context);
    // Layers from models are laid on the background only. Without arguments there is nothing to
    // draw them on.
    if (args && this.role === "background")
      args.secondaryClassifiers = this.modelLayers.collectLayers(context, args.tree.modelId);
    return args;
  }

  /** What is laid on the ground, or over models, follows the same one. */
  override collectTileGeometry(collector: TileGeometryCollector): void {
    // The background alone supplies triangles. If the overlay did so too, the same ground could be
    // collected twice.
    if (!this.isShown || this.role !== "background") return;
    // Until the height of the ground is found out, its triangles would lie elsewhere.
    if (this.style.backgroundMapElevationBias === undefined) collector.markLoading();
    else this._collectTileGeometry(collector);
  }

  private prepareTree(tree: MapTileTree, context: SceneContext): void {
    const { layerTrees, baseColor, isOverlay } = this.layerHandler;
    const visible = layerTrees.filter(isVisible);
    // An overlay has no colour of its own, so what lies below stays visible where its layers have
    // no picture.
    tree.baseColor = isOverlay ? undefined : (baseColor ?? emptyColor);
    tree.setLayers(
      visible.flatMap((layer) => {
        // Starts the loading of a visible layer, or returns its tree if that is there already.
        const imagery = layer.treeOwner.load();
        // Tells the scene that something is still to come. A layer whose loading has ended without
        // a tree is left out and doesn't hold up the frame.
        if (!imagery && !layer.isLoadingComplete) context.markChildrenLoading();
        if (!(imagery instanceof ImageryMapTileTree)) return [];
        // The order is kept, lowest layer first. The tree numbers features by it: with two layers,
        // the map itself is feature 0 and the layers are 1 and 2.
        return [{ modelId: imagery.modelId, imagery, transparency: layer.layerSettings.transparency }];
      }),
    );
  }

  protected override getSymbologyOverrides(tree: MapTileTree): FeatureOverrides {
    const { transparency } = this;
    const { locatable } = this.style.settings.backgroundMap;
    // The overrides are built again only when one of these values changes. The model id belongs to
    // the key because another tree has another model.
    const key = JSON.stringify([tree.modelId, transparency, locatable]);
    if (this.overrides?.key !== key) {
      // The view's own overrides are for elements: the ground stays when all but some elements are hidden.
      const value = new FeatureOverrides();
      if (transparency > 0 || !locatable) {
        // With a transparency of 0.5 and a map that can't be located, this is { transparency: 0.5,
        // nonLocatable: true }. The override is for the map's model, to which the features of the
        // layers belong as well.
        const appearance = FeatureAppearance.fromJSON({
          ...(transparency > 0 && { transparency }),
          ...(!locatable && { nonLocatable: true }),
        });
        value.override({ modelId: tree.modelId, appearance });
      }
      this.overrides = { key, value };
    }
    return this.overrides.value;
  }

  // Questions about layers

  getMapLayerScaleRangeVisibility(index: number): MapTileTreeScaleRangeVisibility {
    // Unknown is the answer while the layer or the map has no loaded tree, and also before a frame
    // has looked for the layer's pictures.
    const layerModelId = this.layerHandler.getLayerTree(index)?.treeOwner.tileTree?.modelId;
    const tree = this.owner?.tileTree;
    return tree && layerModelId ? tree.getScaleRangeVisibility(layerModelId) : MapTileTreeScaleRangeVisibility.Unknown;
  }

  layerFromTreeModelIds(mapTreeModelId: Id64String, layerTreeModelId: Id64String): readonly MapLayerInfoFromTileTree[] {
    // The hit may belong to another map, such as the overlay of the same viewport.
    if (this.owner?.tileTree?.modelId !== mapTreeModelId) return [];
    const { layerTrees, baseImageryLayerIncluded, isOverlay } = this.layerHandler;
    return layerTrees.flatMap((layer, position) => {
      const tree = layer?.treeOwner.tileTree;
      if (!layer || tree?.modelId !== layerTreeModelId) return [];
      const isBaseLayer = baseImageryLayerIncluded && position === 0;
      // Callers count layers without the base. With a base layer, position 0 is the base and
      // position 3 has index 2; without one, position 3 has index 3.
      const index = baseImageryLayerIncluded ? position - 1 : position;
      const provider = tree instanceof ImageryMapTileTree ? tree.source : undefined;
      const info: MapLayerInfoFromTileTree = {
        isBaseLayer,
        settings: layer.layerSettings,
        ...(provider && { provider }),
      };
      return [isBaseLayer ? info : { ...info, index: { index, isOverlay } }];
    });
  }

  async getMapFeatureInfo(
    hit: TileHit,
    options?: MapFeatureInfoOptions,
  ): Promise<readonly MapLayerFeatureInfo[] | undefined> {
    const place = await this.findPlace(hit);
    // Undefined means that the hit isn't on this map. An empty list means that it is, but no layer
    // had anything to tell.
    if (!place) return undefined;
    const found: MapLayerFeatureInfo[] = [];
    const tree = this.owner?.tileTree;
    // The display style doesn't know where the ground lies when its terrain is missing.
    const toSpatial =
      tree &&
      (({ longitude, latitude }: Cartographic) =>
        tree.loader.geometry.cartographicToDb(
          new Cartographic(longitude, latitude, tree.getLoadedHeight(longitude, latitude)),
        ));
    // The conversion is put in last, so it replaces one that the caller's options might hold.
    const request = { ...options, ...(toSpatial && { toSpatial }) };
    // The sources are asked at the same time and add to the shared list themselves, so its order
    // follows their answers. A source without getFeatureInfo is passed over.
    await Promise.all(
      this.findPictures(hit, place).map(({ source, quadId }) =>
        source.getFeatureInfo?.(found, quadId, place, request).catch(logFailure),
      ),
    );
    return found;
  }

  override canSupplyToolTip({ modelId }: TileHit): boolean {
    // Without the first check, a hit that has no model would match a map whose tree isn't loaded,
    // as both ids would be undefined.
    return modelId !== undefined && modelId === this.owner?.tileTree?.modelId;
  }

  override async getToolTip(hit: TileHit): Promise<HTMLElement | string | undefined> {
    const place = this.canSupplyToolTip(hit) ? await this.findPlace(hit) : undefined;
    if (!place) return undefined;
    const strings: string[] = [];
    await Promise.all(
      this.findPictures(hit, place).map(({ source, quadId }) =>
        source.getToolTip?.(strings, quadId, place).catch(logFailure),
      ),
    );
    if (strings.length === 0) return undefined;
    return makeHTMLElement("div", { innerHTML: strings.join("<br>") });
  }

  /** Resolves to where on the earth a hit is; to `undefined` for a hit on something else. */
  private async findPlace(hit: TileHit): Promise<Cartographic | undefined> {
    // The hit must have a point, lie on this map's model and come from the same connection, since
    // its coordinates mean nothing in another project.
    if (!isMapHit(hit) || !this.canSupplyToolTip(hit) || hit.varnix !== this.style.varnix) return undefined;
    // The conversion takes and returns a list, here of one point. Without a loaded tree the list
    // is empty and the place undefined.
    const [place] = (await this.owner?.tileTree?.loader.geometry.dbToWGS84CartographicFromGcs([hit.hitPoint])) ?? [];
    return place;
  }

  /** Returns where the pictures come from that lie at a place, of the layer that was hit. */
  private findPictures({ sourceId }: TileHit, place: Cartographic): { source: ImagerySource; quadId: QuadId }[] {
    return this.layerHandler.layerTrees.flatMap((layer) => {
      const tree = layer?.treeOwner.tileTree;
      // The source id of a hit names the layer, while its model id names the map.
      if (!(tree instanceof ImageryMapTileTree) || tree.modelId !== sourceId) return [];
      // Uses the tile that is on display, so the answer fits what the user sees. A layer that
      // shows nothing there is left out.
      const tile = tree.findShownTile(place);
      return tile ? [{ source: tree.source, quadId: tile.quadId }] : [];
    });
  }

  async getMapLayerRange(index: number): Promise<CartographicArea | undefined> {
    // Unlike the questions about hits, this one loads the layer's tree if need be, so it also
    // works for a layer that hasn't been drawn.
    const tree = await this.layerHandler.getLayerTree(index)?.treeOwner.loadTree();
    const range = tree instanceof ImageryMapTileTree ? tree.source.cartoRange : undefined;
    if (!range) return undefined;
    const { west, south, east, north } = range;
    const middle = Cartographic.fromRadians({ longitude: 0.5 * (west + east), latitude: 0.5 * (south + north) });
    // The height is found once, in the middle, and serves both corners.
    const height = await this.findGroundHeight(middle);
    return { southwest: new Cartographic(west, south, height), northeast: new Cartographic(east, north, height) };
  }

  /** Resolves to how high above the ellipsoid the ground of a place is drawn. */
  private async findGroundHeight({ longitude, latitude }: Cartographic): Promise<number> {
    const tree = await this.treeOwner.loadTree();
    if (!tree) return 0;
    const { geometry, terrain, exaggeration } = tree.loader;
    // A copy, because its height is set below and the caller's place should stay as it is.
    const place = new Cartographic(longitude, latitude, 0);
    // Without its terrain, a place is still somewhere.
    const height = terrain && (await heightProviders.elevation?.getHeight(place).catch(() => undefined));
    // With an exaggeration of 2, a terrain height of 500 m is drawn at 1000 m. A failed or missing
    // answer counts as 0.
    place.height = exaggeration * (height ?? 0);
    // The way through project coordinates adds what the map's geometry does to the ground, so the
    // result is where it is drawn rather than where it is in nature.
    return this.style.varnix.spatialToCartographicFromEcef(geometry.cartographicToDb(place)).height;
  }

  override async addAttributions(cards: HTMLTableElement, viewport: object): Promise<void> {
    if (!this.isShown) return;
    const trees = this.layerHandler.layerTrees
      .filter(isVisible)
      .map((layer) => layer.treeOwner.tileTree)
      .filter((tree) => tree instanceof ImageryMapTileTree);
    // Hidden layers were filtered out above, so they get no credit. The others receive the tiles
    // they show, as attributions can depend on the area.
    await Promise.all([
      this.owner?.tileTree?.loader.terrain?.addAttributions?.(cards, viewport),
      ...trees.map((tree) => tree.source.addAttributions?.(cards, viewport, tree.getShownQuads())),
    ]);
  }
}

/** A service with hidden layers only isn't even asked: it might draw its first one. */
function isVisible(layer: MapLayerTreeReference | undefined): layer is MapLayerTreeReference {
  const settings = layer?.layerSettings;
  return settings?.visible === true && !settings.allSubLayersInvisible;
}

/** A layer that fails adds nothing to what others know of a place. */
function logFailure(error: unknown): void {
  // The error ends here. If it went on, Promise.all would reject and the answers of the other
  // layers would be lost.
  Logger.logWarning("frontend.maps", `A map layer can't say what is at a place: ${error}`);
}

function getTerrainId({ terrainSettings, groundBias }: BackgroundMapSettings): MapTreeId["terrain"] {
  // These settings shape the meshes, so they are part of the tree's id. The height origin and its
  // mode are left out, as they take effect through the elevation bias, which the id holds already.
  const { providerName, dataSource, exaggeration, applyLighting: isLit } = terrainSettings;
  return { groundBias, providerName, dataSource, exaggeration, isLit };
}

/** Whether a hit says where it is. */
function isMapHit(hit: TileHit): hit is MapHit {
  return "hitPoint" in hit;
}
