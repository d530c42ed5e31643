/*
 * Turns the tiles of a tileset into graphics or polyfaces and finds their children. Children come
 * from the tile's JSON or, if the content is another tileset, from that document's root. Bytes
 * come from the data source and are sorted by their leading format number, with composites taken
 * apart recursively. Whatever can't be shown in full is reported through
 * `onIncompleteRealityModel`, and the two public flags remember what the documents lacked.
 */
import { CompositeTileHeader, TileFormat } from "#common/tile/TileHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderSystem } from "#frontend/render/RenderSystem.ts";
import { B3dmReader, parseB3dm } from "#frontend/tiles/gltf/B3dmReader.ts";
import type { BatchedTileIdMap } from "#frontend/tiles/gltf/BatchedTileIdMap.ts";
import { GltfReader } from "#frontend/tiles/gltf/GltfReader.ts";
import { createGltfReaderProps } from "#frontend/tiles/gltf/GltfReaderProps.ts";
import { I3dmReader } from "#frontend/tiles/gltf/I3dmReader.ts";
import { parseI3dm } from "#frontend/tiles/gltf/parseI3dm.ts";
import { readPntsContent } from "#frontend/tiles/gltf/readPntsContent.ts";
import { resolveUrl } from "#frontend/tiles/gltf/resolveGltfResources.ts";
import type { RealityTileContent, RealityTileGeometry } from "#frontend/tiles/reality/RealityTileLoader.ts";
import type { Tile, TileContent } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { TileLoadPriority } from "#frontend/tiles/TileTree.ts";
import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { assembleUrl, expandSubTree } from "./expandSubTree.ts";
import { fetchRealityFile } from "./fetchRealityFile.ts";
import { RealityContentLoader } from "./RealityContentLoader.ts";
import { createTileParams, type RealityModelTile } from "./RealityModelTile.ts";
import type { RealityModelTileTreeOptions } from "./RealityModelTileTree.ts";
import type { RealityModelTileTreeProps } from "./RealityModelTileTreeProps.ts";
import { getContentUrl, hasUnknownTiles, type TilesetTileProps } from "./tilesetSchema.ts";

/** Fetches the tiles of a tileset, and of those nested in it. */
export class RealityModelTileLoader extends RealityContentLoader {
  override readonly priority = TileLoadPriority.Context;
  override readonly maxDepth = 64;
  readonly props: RealityModelTileTreeProps;
  readonly batchTableProperties: BatchedTileIdMap;
  readonly ecefToRoot: Transform | undefined;
  /** Whether some tiles are described in a way that can't be shown, as far as documents have been read. */
  hasUnknownTiles: boolean;
  /** Whether a tileset that this one names couldn't be had. */
  hasMissingTilesets = false;
  private readonly deduplicateVertices: boolean;

  constructor(
    props: RealityModelTileTreeProps,
    batchTableProperties: BatchedTileIdMap,
    { deduplicateVertices, produceGeometry }: RealityModelTileTreeOptions,
  ) {
    super(produceGeometry);
    this.props = props;
    this.batchTableProperties = batchTableProperties;
    // Absent when the tileset has no place on the earth. Tile volumes are then read without a
    // conversion from earth coordinates.
    this.ecefToRoot = props.tilesetToEcef?.inverse();
    // Covers what is known at the start. Nested tilesets are looked at when `loadChildren` reads
    // them.
    this.hasUnknownTiles = hasUnknownTiles(props.tilesetJson);
    this.deduplicateVertices = deduplicateVertices === true;
  }

  /** Whether the content of a tile is a further tileset. */
  isTileset(json: TilesetTileProps): boolean {
    const url = getContentUrl(json);
    return url !== undefined && this.props.dataSource.getTileContentType(url) === "tileset";
  }

  /**
   * A tile whose content is a tileset gets a single child, the root of that tileset, and other
   * tiles get the children listed in their JSON. Each child may again name a tileset, so it is
   * tested anew.
   */
  override async loadChildren(tile: RealityModelTile): Promise<Tile[]> {
    const { json, contentId } = tile;
    const isTileset = this.isTileset(json);
    // The transform of the tile itself is in that of its children already.
    const children = isTileset ? [await this.readNested({ ...json, transform: undefined })] : (json.children ?? []);
    // The flag is tested first, so the event is raised when it changes to true and not again for
    // each further nested tileset.
    if (isTileset && !this.hasUnknownTiles && children.some(hasUnknownTiles)) {
      this.hasUnknownTiles = true;
      tile.tree.varnix.tiles.onIncompleteRealityModel.raiseEvent(tile.tree.modelId);
    }
    return children.map((child, index) => {
      const options = { usesGeometricError: this.props.usesGeometricError, isTileset: this.isTileset(child) };
      // Ids are paths of child positions. The root has an empty id, so its third child is "2", and
      // the first child of that one is "2/0". The inner `&&` leaves out the slash below the root.
      const id = `${contentId}${contentId && "/"}${index}`;
      return tile.tree.createTile(createTileParams(child, id, options, this.ecefToRoot, tile));
    });
  }

  private async readNested(json: TilesetTileProps): Promise<TilesetTileProps> {
    try {
      return await expandSubTree(json, this.props.dataSource);
    } catch (error) {
      // Records the failure and passes it on, so the caller still sees the rejection.
      this.hasMissingTilesets = true;
      throw error;
    }
  }

  override getRequestChannel(): TileRequestChannel {
    return AppServices.tileAdmin.channels.getForHttp("daxeljs-reality-model");
  }

  override async requestTileContent(tile: RealityModelTile): Promise<Uint8Array | undefined> {
    return tile.contentUrl === undefined ? undefined : this.props.dataSource.getTileContent(tile.contentUrl);
  }

  /**
   * Reads b3dm and plain glTF content. Bytes that give no glTF document yield an empty list of
   * polyfaces, whereas `readGraphics` throws for them.
   */
  protected override async loadGeometryFromStream(
    tile: RealityModelTile,
    stream: ByteStream,
    system: RenderSystem,
  ): Promise<{ readonly geometry: RealityTileGeometry }> {
    const bytes = getBytes(stream);
    const { tree } = tile;
    const b3dm = parseB3dm(bytes);
    const document = createGltfReaderProps(b3dm?.gltf ?? bytes, tree.yAxisUp, this.getBaseUrl(tile));
    if (!document) return { geometry: { polyfaces: [] } };
    const props = { ...document, fetchFile: fetchRealityFile };
    // The tile's centre, if it has one, has to be applied before the tile's own transform, since
    // vertices are relative to it.
    const toRoot = addTranslation(tile.contentToRoot, b3dm?.rtcCenter);
    const reader = new GltfReader({ props, varnix: tree.varnix, system });
    return { geometry: await reader.readGltfAndCreateGeometry(toRoot) };
  }

  protected override async loadGraphicsFromStream(
    tile: RealityModelTile,
    stream: ByteStream,
    system: RenderSystem,
    isCanceled: () => boolean,
  ): Promise<RealityTileContent> {
    try {
      const content = await this.readGraphics(tile, getBytes(stream), system, isCanceled);
      // `isLeaf` is cleared after the spread, so whatever the reader said about it doesn't reach
      // the caller.
      return { ...content, isLeaf: undefined };
    } catch (error) {
      const { varnix, modelId } = tile.tree;
      // A canceled tile isn't a gap in the model, so it raises no event. The error goes on in both
      // cases.
      if (!isCanceled()) varnix.tiles.onIncompleteRealityModel.raiseEvent(modelId);
      throw error;
    }
  }

  /**
   * Picks the reader by format. Composites call back into this method for each inner tile, and
   * everything that is not a composite or a point cloud ends as a glTF document, with or without a
   * b3dm or i3dm wrapper.
   */
  private async readGraphics(
    tile: RealityModelTile,
    bytes: Bytes,
    system: RenderSystem,
    shouldAbort: () => boolean,
  ): Promise<TileContent> {
    const { tree, isLeaf, contentToRoot: transformToRoot } = tile;
    const { modelId, varnix, yAxisUp } = tree;
    // The offset is needed because `bytes` may be a view into a larger buffer, as the inner tiles
    // of a composite are. `true` reads the number as little-endian.
    const format = new DataView(bytes.buffer, bytes.byteOffset, bytes.length).getUint32(0, true);
    if (format === TileFormat.Cmpt) return this.readComposite(tile, bytes, system, shouldAbort);
    if (format === TileFormat.Pnts) return readPntsContent(bytes, { modelId, system, isLeaf, transformToRoot });
    // At most one of the two is set. With neither, the bytes themselves are tried as glTF.
    const b3dm = format === TileFormat.B3dm ? parseB3dm(bytes) : undefined;
    const i3dm = format === TileFormat.I3dm ? parseI3dm(bytes) : undefined;
    const model = i3dm
      ? await this.loadModel(tile, i3dm.gltf)
      : { gltf: b3dm?.gltf ?? bytes, url: this.getBaseUrl(tile) };
    const document = createGltfReaderProps(model.gltf, yAxisUp, model.url);
    if (!document) throw new Error("A tile of a tileset has an unknown format");
    const props = { ...document, fetchFile: fetchRealityFile };
    const { copyright } = (props.glTF as { readonly asset?: { readonly copyright?: unknown } }).asset ?? {};
    if (typeof copyright === "string") tile.copyright = copyright;
    const { deduplicateVertices, batchTableProperties: idMap } = this;
    const args = { varnix, modelId, system, isLeaf, transformToRoot, shouldAbort, idMap, deduplicateVertices };
    const reader = i3dm
      ? new I3dmReader(props, i3dm, args)
      : new B3dmReader(props, b3dm?.batches ?? { length: 0, table: undefined }, args);
    // The centre comes from the wrapper, so plain glTF passes `undefined`.
    const content = await reader.readContent((i3dm ?? b3dm)?.rtcCenter);
    // What is drawn may lack its pictures.
    if (reader.missingExtensions.length > 0) varnix.tiles.onIncompleteRealityModel.raiseEvent(modelId);
    return content;
  }

  /** Returns the model of an i3dm tile, which may be a file of its own, and what its addresses are relative to. */
  private async loadModel(tile: RealityModelTile, gltf: Bytes | string): Promise<{ gltf: Uint8Array; url?: URL }> {
    const url = this.getBaseUrl(tile);
    if (typeof gltf !== "string") return { gltf, url };
    // A signature may hold slashes.
    const folder = (tile.contentUrl ?? "").replace(/[?#].*$/, "").replace(/[^/]*$/, "");
    const bytes = await this.props.dataSource.getTileContent(assembleUrl(folder, gltf));
    // The query is cut from the name, so a signature doesn't get into the message.
    if (!bytes) throw new Error(`The model "${gltf.replace(/\?.*$/, "")}" of a tile is missing`);
    // Pictures and buffers of an external model are relative to the model's file, not to the tile
    // that names it.
    return { gltf: bytes, url: resolveUrl(gltf, url) };
  }

  /**
   * Reads the inner tiles one after the other and merges their graphics and ranges. An error in
   * one of them fails the whole composite.
   */
  private async readComposite(
    tile: RealityModelTile,
    bytes: Bytes,
    system: RenderSystem,
    shouldAbort: () => boolean,
  ): Promise<TileContent> {
    const { isValid, tileCount, tilePosition } = new CompositeTileHeader(ByteStream.fromUint8Array(bytes));
    if (!isValid) throw new Error("A composite tile is damaged");
    const graphics: RenderGraphic[] = [];
    const contentRange = Range3d.createNull();
    let position = tilePosition;
    // Twelve bytes are the format, version and length that are read next. The test keeps that read
    // inside the buffer even if the header claims more tiles than there are.
    for (let i = 0; i < tileCount && position + 12 <= bytes.length; i++) {
      // Each inner tile has its length behind its format and version.
      const length = new DataView(bytes.buffer, bytes.byteOffset + position).getUint32(8, true);
      // A length counts its own twelve bytes. With a smaller one, such as 0, the position would
      // stay within the same tile.
      if (length < 12) throw new Error("A composite tile is damaged");
      const inner = await this.readGraphics(tile, bytes.subarray(position, position + length), system, shouldAbort);
      if (inner.graphic) graphics.push(inner.graphic);
      if (inner.contentRange) contentRange.extendRange(inner.contentRange);
      // A tile at 16 with a length of 100 puts the next one at 116.
      position += length;
    }
    // Returns before the range is used, as it would still be the null range if no inner tile gave
    // one.
    if (graphics.length === 0) return {};
    return { graphic: system.createGraphicList(graphics), contentRange };
  }

  private getBaseUrl(tile: RealityModelTile): URL | undefined {
    return URL.parse(this._getReaderBaseUrl(tile) ?? "") ?? undefined;
  }
}

const getBytes = (stream: ByteStream) => stream.nextBytes(stream.length) as Bytes;

/**
 * Moves first and transforms afterwards. With a transform that doubles sizes and a translation of
 * (10, 0, 0), the content's origin lands at (20, 0, 0).
 */
function addTranslation(transform: Transform | undefined, translation: Vector3d | undefined): Transform | undefined {
  if (!translation) return transform;
  const move = Transform.createTranslation(translation);
  return transform?.multiplyTransformTransform(move) ?? move;
}
