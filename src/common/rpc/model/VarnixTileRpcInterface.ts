import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { RpcInterface } from "#common/rpc/RpcInterface.ts";
import type { TileContentSource } from "#common/tile/TileContentSource.ts";
import type {
  ElementGraphicsRequestProps,
  TileContentRequestProps,
  VarnixTileTreeProps,
} from "#common/tile/TileProps.ts";

/** Has the backend make the graphics of an open model. Every operation fails when the model isn't open. */
export class VarnixTileRpcInterface extends RpcInterface {
  static readonly interfaceName = "VarnixTileRpcInterface";
  static readonly interfaceVersion = "1.0.0";

  requestTileTreeProps(_model: VarnixRpcProps, _treeId: string): Promise<VarnixTileTreeProps> {
    return this.remote();
  }

  /** Makes the content of a tile. Answers where to fetch it. */
  generateTileContent(
    _model: VarnixRpcProps,
    _treeId: string,
    _contentId: string,
    _guid: string,
  ): Promise<TileContentSource> {
    return this.remote();
  }

  /** The content of a tile, once `generateTileContent` has answered `Backend`. */
  retrieveTileContent(_model: VarnixRpcProps, _request: TileContentRequestProps): Promise<Uint8Array> {
    return this.remote();
  }

  /** The graphics of one element in the form of a tile; `undefined` if it has none. */
  requestElementGraphics(
    _model: VarnixRpcProps,
    _request: ElementGraphicsRequestProps,
  ): Promise<Uint8Array | undefined> {
    return this.remote();
  }
}
