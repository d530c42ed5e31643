/*
 * Ties the settings of a picture layer to a tile tree that the connection's registry owns. The
 * constructor only gets the owner; the tree itself is asked for when the source of its pictures is
 * read. Getting and resetting go through the registry with the same settings and supplier, so both
 * concern the same tree.
 */
import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { ImageryMapTileTree } from "./ImageryMapTileTree.ts";
import { type ImageryTreeId, imageryTreeSupplier } from "./imageryTreeSupplier.ts";

export interface ImageryMapLayerTreeReferenceProps {
  readonly layerSettings: ImageMapLayerSettings;
  readonly layerIndex: number;
  readonly connection: VarnixConnection;
}

/** How one map shows a layer of pictures. It adds nothing to scenes: map tiles take the pictures from its tree. */
export class ImageryMapLayerTreeReference extends TileTreeReference {
  readonly layerSettings: ImageMapLayerSettings;
  readonly layerIndex: number;
  readonly connection: VarnixConnection;
  readonly treeOwner: TileTreeOwner<ImageryMapTileTree, ImageryTreeId>;

  constructor({ layerSettings, layerIndex, connection }: ImageryMapLayerTreeReferenceProps) {
    super();
    this.layerSettings = layerSettings;
    this.layerIndex = layerIndex;
    this.connection = connection;
    // The id holds the settings alone: the layer's index plays no part in finding the tree.
    this.treeOwner = connection.tiles.getTileTreeOwner({ settings: layerSettings }, imageryTreeSupplier);
  }

  override get castsShadows(): boolean {
    return false;
  }

  /**
   * Left empty on purpose, as the base class expects a method here and the pictures reach the
   * screen through map tiles.
   */
  override addToScene(): void {}

  /** Reloads the pictures. */
  resetTreeOwner(): void {
    this.connection.tiles.resetTileTreeOwner({ settings: this.layerSettings }, imageryTreeSupplier);
  }

  /** `undefined` while the tree isn't loaded. */
  get imageryProvider(): ImagerySource | undefined {
    // Each read calls load, so callers can simply ask again until there is a source.
    return this.treeOwner.load()?.source;
  }
}
