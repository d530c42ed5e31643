import { Logger } from "#core/logging/Logger.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { Tile, TileResponse } from "./Tile.ts";
import type { TileRequestChannel } from "./TileRequestChannel.ts";
import { isSceneViewport, type SceneViewport, type TileUser } from "./TileUser.ts";
import { type ReadonlyTileUserSet, UniqueTileUserSets } from "./TileUserSet.ts";

export const TileRequestState = {
  /** Waits in the queue of its channel. */
  Queued: 0,
  /** Sent; the answer is awaited. */
  Dispatched: 1,
  /** The answer is there and is being made into content. */
  Loading: 2,
  Completed: 3,
  /** Given up, or answered with an error. */
  Failed: 4,
} as const;
export type TileRequestState = (typeof TileRequestState)[keyof typeof TileRequestState];

/** Loads the content of one tile. A tile has at most one request at a time. */
export class TileRequest {
  readonly tile: Tile;
  readonly channel: TileRequestChannel;
  /** Smaller numbers go first. */
  priority = 0;
  private _users: ReadonlyTileUserSet;
  private _state: TileRequestState = TileRequestState.Queued;

  constructor(tile: Tile, user: TileUser) {
    this.tile = tile;
    this.channel = tile.channel;
    this._users = AppServices.tileAdmin.getTileUserSet(user);
  }

  /** Who waits for the tile. Emptied when the users name their tiles again; without users, the request is cancelled. */
  get users(): ReadonlyTileUserSet {
    return this._users;
  }

  get viewports(): SceneViewport[] {
    return [...this._users].filter(isSceneViewport);
  }

  get state(): TileRequestState {
    return this._state;
  }

  get isQueued(): boolean {
    return this._state === TileRequestState.Queued;
  }

  /** Whether the request has been sent and is not finished. */
  get isLoading(): boolean {
    return this._state === TileRequestState.Dispatched || this._state === TileRequestState.Loading;
  }

  get isCanceled(): boolean {
    return this._state === TileRequestState.Failed || this.tile.request !== this;
  }

  addUser(user: TileUser): void {
    this._users = AppServices.tileAdmin.getTileUserSet(user, this._users);
  }

  /** Gives the request up; its channel learns of it through `cancel` there. The tile can be requested again. */
  cancel(): void {
    if (this._state === TileRequestState.Completed || this._state === TileRequestState.Failed) return;
    this.end(TileRequestState.Failed);
  }

  /**
   * Sends the request and sets the tile's content. Never rejects.
   * @param onAnswer called when the answer is there, before it is made into content
   */
  async dispatch(onAnswer: () => void): Promise<void> {
    this._state = TileRequestState.Dispatched;
    const isCanceled = () => this.isCanceled;
    let response: TileResponse;
    try {
      response = await this.channel.requestContent(this.tile, isCanceled);
    } catch (error) {
      if (!this.isCanceled) this.fail("fetch", error, this.tile.onRequestFailed());
      return;
    }
    if (this.isCanceled) return;
    if (response === undefined) {
      // The channel may have named another one that has the content: then the tile is requested again.
      const isRetried = this.channel.onNoContent(this);
      const users = [...this._users];
      if (isRetried) this.end(TileRequestState.Failed);
      else this.fail("find", "no content", false);
      if (isRetried) for (const user of users) AppServices.tileAdmin.requestTile(user, this.tile);
      return;
    }
    this._state = TileRequestState.Loading;
    onAnswer();
    try {
      const content = await this.tile.readContent(response, AppServices.renderSystem, isCanceled);
      if (this.isCanceled) {
        content.graphic?.dispose();
        return;
      }
      this.channel.onContentLoaded(this.tile, content);
      this.tile.setContent(content);
    } catch (error) {
      if (this.isCanceled) return;
      // When the worker has failed that was reading it, there may be nothing wrong with the content.
      this.fail("read", error, error instanceof AbandonedError && this.tile.onRequestFailed());
      return;
    }
    const users = [...this._users];
    this.end(TileRequestState.Completed);
    AppServices.tileAdmin.onTileContentLoaded(this.tile);
    AppServices.tileAdmin.sceneUpdates.notify(users, this.tile.isDrawnByOthers);
  }

  private fail(action: string, error: unknown, isRetried: boolean): void {
    const users = [...this._users];
    this.end(TileRequestState.Failed);
    const message = `Can't ${action} the content of a tile: ${error instanceof Error ? error.message : error}`;
    Logger.logError("frontend.tiles", message, this.tile.getLogIds());
    if (!isRetried) this.tile.setNotFound();
    AppServices.tileAdmin.sceneUpdates.notify(users, false);
  }

  private end(state: TileRequestState): void {
    this._state = state;
    if (this.tile.request === this) this.tile.request = undefined;
    this._users = UniqueTileUserSets.emptySet;
  }
}
