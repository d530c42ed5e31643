import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ImageryTree, MercatorArea } from "#frontend/maps/imagery/ImageryTree.ts";
import { sampleHeight } from "#frontend/maps/terrain/sampleHeight.ts";
import { type DrapedPicture, maxDrapedPictures } from "#frontend/render/RenderSystem.ts";
import type { RealityTile, RealityTileParams } from "#frontend/tiles/reality/RealityTile.ts";
import { RealityTileTree } from "#frontend/tiles/reality/RealityTileTree.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { MapTileTreeScaleRangeVisibility } from "#frontend/view/mapServices.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { MapTile } from "./MapTile.ts";
import type { MapTileLoader } from "./MapTileLoader.ts";

/** A layer of pictures, as a map shows it. */
export interface DrapedLayer {
  readonly modelId: Id64String;
  readonly imagery: ImageryTree;
  readonly transparency: number;
}

/** From where the globe is seen. */
export interface GlobeEye {
  /** The place that is nearest to the eye or, without a camera, to the viewer. */
  readonly place: Cartographic;
  /** `undefined` without a camera. */
  readonly point: Point3d | undefined;
  readonly direction: Vector3d;
}

const earthRadius = Constant.earthRadiusWGS84.equator;
const maxCoarseness = 3;

/** The ground of one map in one viewport. */
export class MapTileTree extends RealityTileTree {
  declare readonly loader: MapTileLoader;
  /** What is seen where no layer has a picture. */
  baseColor: ColorDef | undefined;
  /** The map itself, and its layers. */
  features: PackedFeatureTable;
  eye: GlobeEye | undefined;
  private layers: readonly DrapedLayer[] = [];
  /** Whether the layers have pictures for what the last frame showed, from as near or far. */
  private readonly scaleRanges = new Map<Id64String, MapTileTreeScaleRangeVisibility>();

  constructor(varnix: VarnixConnection, id: string, loader: MapTileLoader) {
    const center = loader.geometry.globeOrigin;
    const range = new Range3d(center.x, center.y, center.z, center.x, center.y, center.z);
    range.expandInPlace(loader.geometry.globeMode === GlobeMode.Plane ? 10 * earthRadius : 1.01 * earthRadius);
    const modelId = varnix.transientIds.getNext();
    super({
      varnix,
      id,
      modelId,
      location: Transform.createIdentity(),
      priority: loader.priority,
      loader,
      rootTile: { contentId: "", maximumSize: 0, range },
    });
    this.features = packFeatures(modelId, []);
  }

  override createTile(params: RealityTileParams): RealityTile {
    return MapTile.createRoot(params, this);
  }

  /** Sets what lies on the ground from the next frame on, the lowest layer first. */
  setLayers(layers: readonly DrapedLayer[]): void {
    const isSame =
      layers.length === this.layers.length && layers.every(({ modelId }, i) => modelId === this.layers[i].modelId);
    this.layers = layers;
    if (!isSame) this.features = packFeatures(this.modelId, layers);
  }

  /** Returns the best pictures that are there for a part of the map, and asks for better ones. */
  findPictures(area: MercatorArea, context: SceneContext): readonly DrapedPicture[] {
    // Tiles of terrain don't lie as pictures do. Fewer and coarser ones are drawn at once.
    const limit = maxDrapedPictures * Math.ceil(this.layers.length / maxDrapedPictures);
    const count = (coarseness: number) =>
      this.layers.reduce((sum, { imagery }) => sum + imagery.countPictures(area, coarseness), 0);
    for (const { modelId, imagery } of this.layers) {
      const visibility = imagery.getScaleRangeVisibility(area);
      const known = this.scaleRanges.get(modelId) ?? visibility;
      this.scaleRanges.set(modelId, known === visibility ? known : MapTileTreeScaleRangeVisibility.Partial);
    }
    let coarseness = 0;
    while (coarseness < maxCoarseness && count(coarseness) > limit) coarseness++;
    return this.layers.flatMap(({ imagery, transparency }, i) =>
      imagery
        .findPictures(area, context, coarseness)
        .map((picture) => ({ ...picture, transparency, featureIndex: i + 1 })),
    );
  }

  /** Returns how high the finest loaded ground is at a place; 0 where none has a shape. Longitude and latitude in radians. */
  getLoadedHeight(longitude: number, latitude: number): number {
    let height = 0;
    let tile: Tile | undefined = this.rootTile;
    while (tile instanceof MapTile) {
      const { terrainMesh, rectangle } = tile;
      const x = (longitude - rectangle.west) / (rectangle.east - rectangle.west);
      const y = (latitude - rectangle.south) / (rectangle.north - rectangle.south);
      if (terrainMesh) height = sampleHeight(terrainMesh, x, y);
      tile = tile.children?.find(
        (child) => child instanceof MapTile && child.rectangle.containsXY(longitude, latitude),
      );
    }
    return this.loader.exaggeration * height;
  }

  getScaleRangeVisibility(layerModelId: Id64String): MapTileTreeScaleRangeVisibility {
    return this.scaleRanges.get(layerModelId) ?? MapTileTreeScaleRangeVisibility.Unknown;
  }

  protected override _selectTiles(args: TileDrawArgs): Tile[] {
    this.eye = this.findEye(args);
    this.scaleRanges.clear();
    return super._selectTiles(args);
  }

  override prune(): void {
    super.prune();
    // Wherever one has been, there are tiles: after a long flight they would be many.
    if (this.rootTile instanceof MapTile)
      this.rootTile.pruneTiles(QoTimePoint.now().minus(this.tileAdmin.tileExpirationTime));
  }

  private findEye({ context: { viewport } }: TileDrawArgs): GlobeEye | undefined {
    const { geometry } = this.loader;
    if (geometry.globeMode === GlobeMode.Plane) return undefined;
    const towardsViewer = viewport.rotation.rowZ();
    const direction = towardsViewer.scale(-1);
    if (!viewport.isCameraOn) {
      const outside = geometry.globeOrigin.plusScaled(towardsViewer, 2 * earthRadius);
      return { place: geometry.dbToCartographic(outside), point: undefined, direction };
    }
    const point = viewport.getWorldFrustum().getEyePoint();
    const place = point && geometry.dbToCartographic(point);
    // From below, nothing hides the ground.
    return place && place.height > 0 ? { place, point, direction } : undefined;
  }
}

function packFeatures(modelId: Id64String, layers: readonly DrapedLayer[]): PackedFeatureTable {
  const features = new FeatureTable(layers.length + 1, modelId);
  features.insert(new Feature(modelId));
  for (const layer of layers) features.insert(new Feature(layer.modelId));
  return PackedFeatureTable.pack(features);
}
