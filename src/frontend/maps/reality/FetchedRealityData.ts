/*
 * Does the reading that sources of reality data share, while subclasses say where the root
 * document, the blob and the files are. Tiles go through `getFiles`; extents and publisher are
 * worked out from the root document, except that extents of TPC data come from the file itself.
 */
import { RealityDataFormat, type RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import type { PublisherProductInfo, RealityDataSource, SpatialLocationAndExtents } from "./RealityDataSource.ts";
import { ThreeDTileFormatInterpreter } from "./ThreeDTileFormatInterpreter.ts";
import { getContentType, type TilesetFiles } from "./TilesetFiles.ts";

/** What all sources have in common whose files are reached by address. */
export abstract class FetchedRealityData implements RealityDataSource {
  readonly key: RealityDataSourceKey;
  readonly usesGeometricError = true;

  constructor(key: RealityDataSourceKey) {
    this.key = key;
  }

  abstract getServiceUrl(daxelId?: string): Promise<string | undefined>;
  abstract getRootDocument(): Promise<unknown>;
  abstract getBlobUrl(): Promise<string | undefined>;
  /** Returns what fetches the files now. Rejects when the data can't be reached. */
  protected abstract getFiles(): Promise<TilesetFiles>;

  async getTileContent(url: string): Promise<Uint8Array> {
    // Asks for the files anew at each tile, so a subclass can change how they are reached in
    // between. Its rejection goes on to the caller.
    return (await this.getFiles()).fetchBytes(url);
  }

  async getTileJson(url: string): Promise<unknown> {
    return (await this.getFiles()).fetchJson(url);
  }

  getTileContentType(url: string): "tile" | "tileset" {
    return getContentType(url);
  }

  async getSpatialLocationAndExtents(): Promise<SpatialLocationAndExtents | undefined> {
    if (this.key.format !== RealityDataFormat.TPC)
      return ThreeDTileFormatInterpreter.getSpatialLocationAndExtents(await this.getRootDocument());
    // TPC data are read in ranges of bytes from one file, which takes an address good at this
    // moment. Without one the extents are unknown, which is no error.
    const url = await this.getBlobUrl();
    if (!url) return undefined;
    // Imported on first use, so that the reader isn't loaded for tilesets.
    const { TPCFormatInterpreter } = await import("./TPCFormatInterpreter.ts");
    const reader = await TPCFormatInterpreter.getFileReaderFromBlobFileURL(url);
    return TPCFormatInterpreter.getSpatialLocationAndExtents(reader);
  }

  async getPublisherProductInfo(): Promise<PublisherProductInfo> {
    return ThreeDTileFormatInterpreter.getPublisherProductInfo(await this.getRootDocument());
  }
}
