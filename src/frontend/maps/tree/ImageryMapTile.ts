import { QuadId } from "#common/geo/QuadId.ts";
import { ImageSource } from "#common/render/ImageSource.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import { type RenderTexture, RenderTextureType } from "#common/render/RenderTexture.ts";
import { Logger } from "#core/logging/Logger.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { imageElementFromImageSource } from "#frontend/render/TextureLoader.ts";
import { decodePicture, largestMapTile } from "#frontend/services/decodePicture.ts";
import { Tile, type TileContent, type TileResponse } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { ImageryMapTileTree } from "./ImageryMapTileTree.ts";

type Picture = ImageBitmap | HTMLImageElement;

interface ImageryContent extends TileContent {
  readonly picture?: Picture;
}

/** A picture of a map layer. Map tiles show it; it draws nothing by itself. */
export class ImageryMapTile extends Tile {
  declare readonly tree: ImageryMapTileTree;
  readonly quadId: QuadId;
  /** While the picture is loaded; also `undefined` where there is none. */
  texture: RenderTexture | undefined;
  /** The texture reads it whenever the graphics card needs it. */
  private picture: Picture | undefined;
  private numFailures = 0;
  /** When a server is asked again that couldn't answer. */
  private retryTime: QoTimePoint | undefined;

  constructor(tree: ImageryMapTileTree, quadId: QuadId, parent?: ImageryMapTile) {
    const size = 2 ** -quadId.level;
    const [x, y] = [quadId.column * size, quadId.row * size];
    const range = new Range3d(x, y, 0, x + size, y + size, 0);
    super({ contentId: QuadId.getContentId(quadId), range, maximumSize: tree.source.tileSize, parent }, tree);
    this.quadId = quadId;
  }

  override get channel(): TileRequestChannel {
    return this.tree.channel;
  }

  override get hasGraphics(): boolean {
    return this.texture !== undefined;
  }

  override get isDrawnByOthers(): boolean {
    return this.texture !== undefined;
  }

  /** Map tiles ask only for pictures that are in sight. Those of the nearest ground are the finest. */
  override computeLoadPriority(): number {
    return -this.depth;
  }

  override async requestContent(): Promise<TileResponse> {
    const { level, column, row } = this.quadId;
    this.retryTime = undefined;
    try {
      const image = await this.tree.source.loadTile(row, column, level);
      this.numFailures = 0;
      return { image };
    } catch (error) {
      Logger.logWarning("frontend.maps", `A picture of a map can't be loaded now: ${error}`, this.getLogIds());
      const delay = QoDuration.fromSeconds(Math.min(60, 5 * 2 ** this.numFailures++));
      this.retryTime = QoTimePoint.fromNow(delay);
      setTimeout(() => !this.tree.isDisposed && this.tree.tileAdmin.notifyUsersOfTree(this.tree), delay.milliseconds);
      return {};
    }
  }

  /** Reloads a picture that its server couldn't give, if the time for that has come. */
  retryIfDue(now: QoTimePoint): void {
    if (this.retryTime?.before(now)) this.disposeContents();
  }

  override async readContent(response: NonNullable<TileResponse>): Promise<ImageryContent> {
    const image = typeof response === "object" && "image" in response ? response.image : undefined;
    const picture = image instanceof ImageSource ? await decode(image) : image;
    return picture instanceof ImageBitmap || picture instanceof HTMLImageElement ? { picture } : {};
  }

  override setContent(content: ImageryContent): void {
    super.setContent(content);
    this.disposePicture();
    this.picture = content.picture;
    this.texture =
      this.picture &&
      AppServices.renderSystem.createTexture({
        type: RenderTextureType.TileSection,
        ownership: "external",
        image: { source: this.picture },
      });
  }

  override disposeContents(): void {
    this.retryTime = undefined;
    this.disposePicture();
    super.disposeContents();
  }

  private disposePicture(): void {
    this.texture?.dispose();
    this.texture = undefined;
    if (this.picture instanceof ImageBitmap) this.picture.close();
    this.picture = undefined;
  }

  protected override _collectStatistics(statistics: RenderMemoryStatistics): void {
    // With the smaller copies that the graphics card makes.
    if (this.picture) statistics.addTexture((this.picture.width * this.picture.height * 4 * 4) / 3);
  }

  /** Returns the tile below it in one quarter; `undefined` while it isn't known, or where there is none. */
  getChild(column: number, row: number): ImageryMapTile | undefined {
    this.loadChildren();
    return this._children?.find(
      (child): child is ImageryMapTile =>
        child instanceof ImageryMapTile && child.quadId.column === column && child.quadId.row === row,
    );
  }

  protected override _loadChildren(resolve: (children: Tile[] | undefined) => void): void {
    const { level, column, row } = this.quadId;
    const quads = [0, 1, 2, 3].map((i) => ({
      level: level + 1,
      column: 2 * column + (i & 1),
      row: 2 * row + (i >> 1),
    }));
    const create = (ids: readonly QuadId[]) => resolve(ids.map((id) => new ImageryMapTile(this.tree, id, this)));
    const { source } = this.tree;
    if (!source.getChildIds) create(quads);
    // A server that doesn't say which tiles it has may still have them.
    else
      source.getChildIds(this.quadId).then(create, () => {
        create(quads);
      });
  }

  /** Frees all below that wasn't used since the time given. Returns whether anything is left. */
  prune(olderThan: QoTimePoint): boolean {
    let isInUse = !this.usageMarker.isExpired(olderThan);
    for (const child of this._children ?? [])
      if (child instanceof ImageryMapTile && child.prune(olderThan)) isInUse = true;
    if (isInUse) return true;
    this.disposeContents();
    if (!this._children) return false;
    this.disposeChildren();
    this._childrenLoadStatus = TileTreeLoadStatus.NotLoaded;
    return false;
  }
}

function decode(image: ImageSource): Promise<Picture> {
  if (typeof image.data === "string" || image.format === ImageSourceFormat.Svg)
    return imageElementFromImageSource(image);
  return decodePicture(image.data, undefined, largestMapTile);
}
