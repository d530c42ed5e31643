/*
 * Builds the tile tree of a reality model from its key. The way leads from key to data source, to
 * root document, to the properties that place the tileset, and then to a loader and the root tile.
 * The location comes from the caller, from the tileset's place on the earth, or from the root's
 * transform, in that order. A key without a source, or a document that can't be had without
 * signing in, gives no tree, while a broken document makes the creation fail.
 */
import { type RealityDataSourceKey, RealityDataSourceKey as sourceKeys } from "#common/display/RealityDataSourceKey.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { getGcsConverterAvailable } from "#frontend/maps/ground/getGcsConverterAvailable.ts";
import { BatchedTileIdMap } from "#frontend/tiles/gltf/BatchedTileIdMap.ts";
import { RealityTileTree, type RealityTileTreeParams } from "#frontend/tiles/reality/RealityTileTree.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { expandSubTree } from "./expandSubTree.ts";
import type { ProduceGeometry } from "./RealityContentLoader.ts";
import { RealityDataSource } from "./RealityDataSource.ts";
import { RealityDataSourceTilesetUrlImpl } from "./RealityDataSourceTilesetUrlImpl.ts";
import { createTileParams, RealityModelTile, type RealityModelTileParams } from "./RealityModelTile.ts";
import { RealityModelTileLoader } from "./RealityModelTileLoader.ts";
import { RealityModelTileTreeProps } from "./RealityModelTileTreeProps.ts";
import { isOnEarth } from "./ThreeDTileFormatInterpreter.ts";
import { expectTileset, readTileTransform, type TilesetProps, type TilesetTileProps } from "./tilesetSchema.ts";
import { readTileVolume } from "./tileVolumes.ts";

/** The radius of the earth at the equator, in metres. */
const earthRadius = Constant.earthRadiusWGS84.equator;

export interface RealityModelTileTreeParams extends RealityTileTreeParams {
  readonly rootTile: RealityModelTileParams;
  readonly loader: RealityModelTileLoader;
}

/**
 * `produceGeometry` goes to the loader, and its value "reproject" also switches on reprojection in
 * the tree.
 */
export interface RealityModelTileTreeOptions {
  readonly deduplicateVertices?: boolean;
  readonly produceGeometry?: ProduceGeometry;
}

/** The tiles of a photographed surface or another tileset. */
export class RealityModelTileTree extends RealityTileTree {
  /**
   * `declare` narrows the inherited type without creating a field. A real field could replace the
   * value that the base constructor has set.
   */
  declare readonly loader: RealityModelTileLoader;
  /** Whether the tiles cover the earth. */
  readonly isContentUnbounded: boolean;

  constructor(params: RealityModelTileTreeParams) {
    super(params);
    // Has to follow `super`, which provides the root tile.
    const { low, high } = this.rootTile.contentRange;
    // Compares the diagonal of the root's range with the earth's diameter, about 12,756 km. A city
    // of 20 km stays far below, while a box around the whole globe has a diagonal of some 22,000
    // km and passes.
    this.isContentUnbounded = low.distance(high) > 2 * earthRadius;
  }

  override createTile(params: RealityModelTileParams): RealityModelTile {
    return new RealityModelTile(params, this);
  }

  /** Resolves to `undefined` when nobody knows the data. */
  static async createRealityModelTileTree(
    sourceKey: RealityDataSourceKey,
    varnix: VarnixConnection,
    modelId: string,
    tilesetToDb: Transform | undefined,
    { deduplicateVertices = false, produceGeometry }: RealityModelTileTreeOptions = {},
  ): Promise<RealityModelTileTree | undefined> {
    const source = await RealityDataSource.fromKey(sourceKey, varnix.daxelId);
    if (!source) return undefined;
    const document = await source.getRootDocument(varnix.daxelId);
    // Nobody is signed in.
    if (document === undefined) return undefined;
    const props = await getTileTreeProps(source, expectTileset(document), tilesetToDb, varnix);
    const loader = new RealityModelTileLoader(props, new BatchedTileIdMap(varnix), {
      deduplicateVertices,
      produceGeometry,
    });
    const { tilesetJson, tilesetToEcef, location, yAxisUp } = props;
    // Even the expanded root may have a tileset as its content. It is then no leaf, and the loader
    // reads that tileset as its child.
    const isTileset = loader.isTileset(tilesetJson);
    // The root tile gets no parent, so its own transform is left out of the tile and counts
    // through `location` alone. Its empty id is what the ids of its descendants build on.
    return new RealityModelTileTree({
      ...{ varnix, modelId, loader, location, yAxisUp, priority: loader.priority, rootToEcef: tilesetToEcef },
      id: sourceKeys.convertToString(source.key),
      rootTile: createTileParams(
        tilesetJson,
        "",
        { usesGeometricError: props.usesGeometricError, isTileset },
        loader.ecefToRoot,
      ),
      gcsConverterAvailable: await getGcsConverterAvailable(varnix),
      baseUrl: source instanceof RealityDataSourceTilesetUrlImpl ? await source.getServiceUrl() : undefined,
      reprojectGeometry: produceGeometry === "reproject",
    });
  }
}

/** Reads the root document, and finds out where the tileset lies in the model. */
async function getTileTreeProps(
  source: RealityDataSource,
  tileset: TilesetProps,
  tilesetToDb: Transform | undefined,
  varnix: VarnixConnection,
): Promise<RealityModelTileTreeProps> {
  // Comes first because the tests and volumes below need the root as it is after expansion.
  const root = await expandSubTree(tileset.root, source);
  const transform = readTileTransform(root.transform);
  // On the earth, a root without a transform has earth coordinates already, hence the identity.
  // `undefined` marks data that lie nowhere on it.
  const tilesetToEcef = isOnEarth(root) ? (transform ?? Transform.createIdentity()) : undefined;
  // A transform from the caller wins. Otherwise data on the earth go from tileset to earth and
  // then to model coordinates, which is why `tilesetToEcef` is on the right. Other data are placed
  // by the root's transform alone.
  const location =
    tilesetToDb ?? (tilesetToEcef ? getEcefToDb(varnix, root).multiplyTransformTransform(tilesetToEcef) : transform);
  return new RealityModelTileTreeProps(tileset, root, source, location ?? Transform.createIdentity(), tilesetToEcef);
}

/** A model that lies nowhere has the middle of the tileset at its origin, with the right side up. */
function getEcefToDb(varnix: VarnixConnection, root: TilesetTileProps): Transform {
  // The model's own place on the earth decides if it has one, and the tileset's position isn't
  // looked at.
  if (varnix.isGeoLocated) return varnix.getMapEcefToDb(0);
  // The root's transform is applied here, so that the centre is in earth coordinates, as
  // `fromEcef` expects.
  const center = readTileVolume(root.boundingVolume, readTileTransform(root.transform), undefined)?.range.center;
  const place = center && Cartographic.fromEcef(center);
  const location = place && EcefLocation.createFromCartographicOrigin(place);
  // The inverse takes the centre to the origin: a tileset centred at (6378137, 0, 0), on the
  // equator, ends up around (0, 0, 0). Without a readable volume, earth coordinates stay as they
  // are.
  return location?.getTransform().inverse() ?? Transform.createIdentity();
}
