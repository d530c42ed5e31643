import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { RpcInterface } from "#common/rpc/RpcInterface.ts";
import type { TileContentSource } from "#common/tile/TileContentSource.ts";
import type {
  ElementGraphicsRequestProps,
  TileContentRequestProps,
  VarnixTileTreeProps,
} from "#common/tile/TileProps.ts";

/** Makes the graphics of an open model. Every operation fails with `VarnixNotFoundResponse` when the model isn't open. */
export class VarnixTileRpcInterface extends RpcInterface {
  static readonly interfaceName = "VarnixTileRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  requestTileTreeProps(_model: VarnixRpcProps, _treeId: string): Promise<VarnixTileTreeProps> {
    return this.remote();
  }

  /**
   * Makes a tile, and returns where its content is then.
   * @param _guid the tree's geometry GUID, with "_" and its qualifier when it has one
   */
  generateTileContent(
    _model: VarnixRpcProps,
    _treeId: string,
    _contentId: string,
    _guid: string,
  ): Promise<TileContentSource> {
    return this.remote();
  }

  /** The content of a tile, which begins with `TileFormat.Varnix`. Fails with `NoContent` when the tile was cancelled. */
  retrieveTileContent(_model: VarnixRpcProps, _request: TileContentRequestProps): Promise<Uint8Array> {
    return this.remote();
  }

  /** The graphics of one element, in the form of a tile; `undefined` when it has none or the request was cancelled. */
  requestElementGraphics(
    _model: VarnixRpcProps,
    _request: ElementGraphicsRequestProps,
  ): Promise<Uint8Array | undefined> {
    return this.remote();
  }
}
