import { RealityTile, type RealityTileParams } from "#frontend/tiles/reality/RealityTile.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RealityModelTileTree } from "./RealityModelTileTree.ts";
import { getContentUrl, readTileTransform, type TilesetTileProps } from "./tilesetSchema.ts";
import { readTileVolume } from "./tileVolumes.ts";

/** A tile as its document has it. */
export interface RealityModelTileParams extends RealityTileParams {
  readonly json: TilesetTileProps;
  /** From the coordinates of the content to those of the root tile. */
  readonly contentToRoot?: Transform;
}

export class RealityModelTile extends RealityTile {
  declare readonly tree: RealityModelTileTree;
  readonly json: TilesetTileProps;
  readonly contentToRoot: Transform | undefined;
  /** Whose pictures the tile shows, as its content says it. */
  copyright: string | undefined;

  constructor(params: RealityModelTileParams, tree: RealityModelTileTree) {
    super(params, tree);
    this.json = params.json;
    this.contentToRoot = params.contentToRoot;
  }
}

/**
 * Reads a tile of a document. Its transform counts unless it is the root, whose transform is in the tree's location.
 * @param ecefToRoot is absent for data without a place on the earth
 */
export function createTileParams(
  json: TilesetTileProps,
  contentId: string,
  { usesGeometricError, isTileset }: { readonly usesGeometricError: boolean; readonly isTileset: boolean },
  ecefToRoot: Transform | undefined,
  parent?: RealityModelTile,
): RealityModelTileParams {
  const own = parent && readTileTransform(json.transform);
  const outer = parent?.contentToRoot;
  const contentToRoot = own ? (outer?.multiplyTransformTransform(own) ?? own) : outer;
  const volume = readTileVolume(json.boundingVolume, contentToRoot, ecefToRoot);
  if (!volume) throw new Error(`The tile "${contentId}" of a tileset has no volume`);
  const contentUrl = getContentUrl(json);
  const hasContent = contentUrl !== undefined && !isTileset;
  return {
    ...{ json, contentId, contentUrl, contentToRoot, parent, range: volume.range, rangeCorners: volume.corners },
    contentRange: readTileVolume(json.content?.boundingVolume, contentToRoot, ecefToRoot)?.range,
    // Tiles that don't say how exact they are look well at the size of their textures.
    maximumSize: hasContent ? 512 : 0,
    geometricError: usesGeometricError ? (json.geometricError ?? 0) : undefined,
    additiveRefinement: json.refine === undefined ? undefined : json.refine.toUpperCase() === "ADD",
    isLeaf: !isTileset && !json.children?.length,
  };
}
