/*
 * Defines the two kinds of tile request that are shared among callers, and how a finished tile
 * gets to its reader. Each memoizer builds a key, finds the open model and asks its `tiles` for
 * the result. Content is uploaded when the host has a tile storage, and otherwise left for the
 * page to fetch from the backend. Cancelling has to undo both parts: the memoized request and the
 * work in the model.
 */
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { hostState } from "#backend/state/hostState.ts";
import { RpcTrace } from "#backend/state/RpcTrace.ts";
import { RpcBriefcaseUtility } from "#backend/sync/RpcBriefcaseUtility.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { TileContentSource } from "#common/tile/TileContentSource.ts";
import type { TileTreeContentIds, VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { Logger } from "#core/logging/Logger.ts";
import { TileRequestMemoizer, type TileRequestProps } from "./TileRequestMemoizer.ts";

export interface TileContentProps extends TileRequestProps {
  readonly contentId: string;
  /** Which state of the model the page knows. */
  readonly guid: string;
}

/** Shares requests for the trees of tiles. */
export const RequestTileTreePropsMemoizer = new TileRequestMemoizer<TileRequestProps, VarnixTileTreeProps>({
  operationName: "requestTileTreeProps",
  makeKey: ({ tokenProps: { key }, treeId }) => {
    // After an edit, a request that was begun before it has an old answer.
    const transaction = VarnixDb.tryFindByKey(key)?.nativeDb.connection.transactionNumber;
    // Key `k`, tree `t` and transaction 5 give `k:t:5`. A model that isn't open has `undefined` in
    // the last place.
    return `${key}:${treeId}:${transaction}`;
  },
  stringify: ({ treeId }) => treeId,
  describe: ({ treeId }) => ({ treeId }),
  // Read at each request, so a changed timeout holds from the next one on.
  timeout: () => hostState.tileTreeRequestTimeout,
  run: async ({ tokenProps, treeId }) => (await findOpen(tokenProps)).tiles.requestTileTreeProps(treeId),
});

/** Shares requests for the content of tiles. */
export const RequestTileContentMemoizer = new TileRequestMemoizer<TileContentProps, TileContentSource>({
  operationName: "requestTileContent",
  // Without the GUID, `cancelTileContentRequests` can find a request by its ids alone.
  makeKey: ({ tokenProps, treeId, contentId }) => `${tokenProps.key}:${treeId}:${contentId}`,
  stringify: ({ treeId, contentId }) => `${treeId}:${contentId}`,
  describe: ({ treeId, contentId }) => ({ treeId, contentId }),
  timeout: () => hostState.tileContentRequestTimeout,
  run: getTileContent,
});

function findOpen(tokenProps: VarnixRpcProps): Promise<VarnixDb> {
  return RpcBriefcaseUtility.findOpenVarnix(RpcTrace.currentActivity?.accessToken ?? "", tokenProps);
}

async function getTileContent(props: TileContentProps): Promise<TileContentSource> {
  const { tokenProps, treeId, contentId, guid } = props;
  const db = await findOpen(tokenProps);
  const tile = await db.tiles.requestTileContent(treeId, contentId, guid);
  const { tileStorage } = hostState;
  // Without a storage, or without a tile, nothing is uploaded and the page is sent to the backend.
  if (!tileStorage || !tile) return TileContentSource.Backend;
  const { content, elapsedSeconds } = tile;
  const tileMetadata = {
    backendName: hostState.applicationId,
    tileGenerationTime: String(elapsedSeconds),
    tileSize: String(content.byteLength),
  };
  // What the client's token names comes before the state of the open model, here and for the id
  // below.
  const changesetId = tokenProps.changeset?.id ?? db.changeset.id;
  const varnixId = tokenProps.varnixId ?? db.varnixId;
  // Awaited before the answer, so that a page which is sent to the external cache finds the tile
  // there. A failed upload fails the request.
  await tileStorage.uploadTile(varnixId, changesetId, treeId, contentId, content, guid, tileMetadata);
  Logger.logInfo("Backend.VarnixTileRequestRpc", "Generated and uploaded tile", { tileMetadata, ...props });
  return TileContentSource.ExternalCache;
}

/** Ends the making of tiles that a page no longer waits for. */
export function cancelTileContentRequests(tokenProps: VarnixRpcProps, requests: readonly TileTreeContentIds[]): void {
  const { tiles } = VarnixDb.findByKey(tokenProps.key);
  for (const { treeId, contentIds } of requests) {
    for (const contentId of contentIds)
      RequestTileContentMemoizer.deleteMemoized({ tokenProps, treeId, contentId, guid: "" });
    // By now the memoizer has forgotten these tiles, so a page that asks again starts a new
    // request and doesn't join a cancelled one.
    tiles.cancelTileContentRequests(treeId, contentIds);
  }
}
