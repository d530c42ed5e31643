/*
 * Answers the tile requests of pages. Making trees and tiles goes through the shared memoizers,
 * which join equal requests and answer with a pending error when the work takes long. Fetching a
 * tile's bytes and the graphics of single elements goes straight to the open model, so those calls
 * wait until the work ends.
 */
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { NoContentError } from "#common/rpc/RpcControlResponse.ts";
import type { TileContentSource } from "#common/tile/TileContentSource.ts";
import type {
  ElementGraphicsRequestProps,
  TileContentRequestProps,
  VarnixTileTreeProps,
} from "#common/tile/TileProps.ts";
import { RequestTileContentMemoizer, RequestTileTreePropsMemoizer } from "./tileRequests.ts";

/** Makes the graphics of the models that this process has open. */
export class VarnixTileRpcImpl extends VarnixTileRpcInterface {
  override async requestTileTreeProps(tokenProps: VarnixRpcProps, treeId: string): Promise<VarnixTileTreeProps> {
    return RequestTileTreePropsMemoizer.perform({ tokenProps, treeId });
  }

  /**
   * Tells where the content can be fetched, not the content itself.
   */
  override async generateTileContent(
    tokenProps: VarnixRpcProps,
    treeId: string,
    contentId: string,
    guid: string,
  ): Promise<TileContentSource> {
    return RequestTileContentMemoizer.perform({ tokenProps, treeId, contentId, guid });
  }

  override async retrieveTileContent(
    tokenProps: VarnixRpcProps,
    { treeId, contentId, guid }: TileContentRequestProps,
  ): Promise<Uint8Array> {
    // Asks the model directly, so the memoizer's timeout doesn't apply here.
    const tile = await VarnixDb.findByKey(tokenProps.key).tiles.requestTileContent(treeId, contentId, guid);
    // No tile is reported as an error of its own kind, which sets it apart from a tile with empty
    // content.
    if (!tile) throw new NoContentError("The tile was cancelled");
    return tile.content;
  }

  override async requestElementGraphics(
    tokenProps: VarnixRpcProps,
    request: ElementGraphicsRequestProps,
  ): Promise<Uint8Array | undefined> {
    const { tiles, nativeDb } = VarnixDb.findByKey(tokenProps.key);
    return tiles.requestElementGraphics(nativeDb.connection, request);
  }
}
