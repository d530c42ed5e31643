import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import type { SubCategoryProps } from "#common/element/SubCategoryProps.ts";
import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { EcefLocationProps } from "#common/geo/EcefLocationProps.ts";
import type { TileTreeContentIds } from "#common/tile/TileProps.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { LogLevel } from "#core/logging/LogLevel.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";

/** A texture element with its picture. */
export interface LoadedTextureProps {
  readonly id: Id64String;
  readonly format: number;
  readonly data: Uint8Array;
}

/** A model's default view with what it shows, as they are when the model is opened: most pages ask for that next. */
export interface FirstViewProps {
  readonly id: Id64String;
  readonly viewState: ViewStateProps;
  readonly models: readonly ModelProps[];
  readonly categoryIds: readonly Id64String[];
  readonly subCategories: readonly SubCategoryProps[];
  /** The textures of the model if they are few and small: its first tiles are likely to show them. */
  readonly textures: readonly LoadedTextureProps[];
}

export interface OpenedModelProps extends VarnixConnectionProps {
  /** Absent without such a view, for drawings and sheets, and when it shows very many models or categories. */
  readonly firstView?: FirstViewProps;
}

export interface OpenSnapshotOptions {
  /** What the model is found by while it is open; made of its ids unless given. */
  readonly key?: string;
}

export interface OpenBriefcaseProps extends OpenSnapshotOptions {
  readonly fileName: string;
  readonly readonly?: boolean;
}

export interface OpenCheckpointProps {
  readonly varnixId: GuidString;
  /** The index or id of the changeset. */
  readonly changeset: Partial<ChangesetIdWithIndex>;
}

/** How a page follows a download. */
export interface DownloadOptions {
  /** Sends how many bytes have arrived on the channel of the operation. */
  readonly reportProgress?: boolean;
  /** In milliseconds; 250 unless given. */
  readonly progressInterval?: number;
  readonly enableCancellation?: boolean;
}

export interface PullOptions extends DownloadOptions {
  /**
   * Gives up local changes of elements that others have changed too, after their locks got lost here. Without it, the pull
   * fails then.
   */
  readonly keepsTheirs?: boolean;
}

/** The download is that of what others have pushed, which is merged first. */
export interface PushChangesOptions {
  readonly reportDownloadProgress?: boolean;
  readonly downloadProgressInterval?: number;
  readonly enableCancellation?: boolean;
}

/** Sent while something is downloaded, in bytes. */
export interface DownloadProgress {
  readonly loaded: number;
  readonly total: number;
}

/** What can be undone and redone in an open model, and whether it has changes that no changeset has yet. */
export interface TxnState {
  readonly isUndoPossible: boolean;
  readonly isRedoPossible: boolean;
  readonly hasPendingTxns: boolean;
}

/** What a page learns of a local copy that it opens. */
export interface OpenedBriefcaseProps extends OpenedModelProps {
  readonly briefcaseId: number;
  /** Absent for catalogs: they have no history. */
  readonly txnState?: TxnState;
}

/** What is left out stays. */
export interface LocationChange {
  readonly ecefLocation?: EcefLocationProps | undefined;
  readonly projectExtents?: Range3dProps | undefined;
}

/** What a page may ask of the backend's library, on `ipcAppStrings.functionChannel`. */
export interface IpcAppFunctions {
  log(timestamp: number, level: LogLevel, category: string, message: string, metaData?: unknown): Promise<void>;
  /** Opens a model for reading. `fileName` is a name that the backend knows, or the path of a file for pages. */
  openSnapshot(fileName: string, options?: OpenSnapshotOptions): Promise<OpenedModelProps>;
  /** Opens a shared model for reading, as it was after a changeset. */
  openCheckpoint(checkpoint: OpenCheckpointProps): Promise<OpenedModelProps>;
  /** Opens a local copy of a model, to be written to unless it says otherwise. */
  openBriefcase(props: OpenBriefcaseProps): Promise<OpenedBriefcaseProps>;
  /** Closes a model. One that isn't open is no error. */
  closeVarnix(key: string): Promise<void>;
  /** Starts or ends reports of changed geometry, model by model. Returns whether they are on now. */
  toggleGraphicalEditingScope(key: string, startSession: boolean): Promise<boolean>;
  getTxnState(key: string): Promise<TxnState>;
  /** Undoes the last transactions, as many as wanted or as there are. */
  reverseTxns(key: string, count: number): Promise<void>;
  /** Redoes the transaction that was undone last. */
  reinstateTxn(key: string): Promise<void>;
  /** Ends the making of tiles that the page no longer waits for. */
  cancelTileContentRequests(model: VarnixRpcProps, requests: readonly TileTreeContentIds[]): Promise<void>;
  /** Ends the making of element graphics, by the ids of their requests. */
  cancelElementGraphicsRequests(key: string, requestIds: readonly string[]): Promise<void>;
  /** Undoes all that was changed in a local copy since its last changeset. */
  reverseAllTxn(key: string): Promise<void>;
  /**
   * Places a model elsewhere on the earth, changes the volume that holds it, or both, in one transaction, which can be
   * undone, after locking the model as a whole. Fails with a `ConflictingLocksError` while somebody else has it locked.
   */
  updateLocation(key: string, change: LocationChange): Promise<void>;
  /** Brings in what others have pushed, up to a changeset or all. Returns the changeset that the model is at then. */
  pullChanges(key: string, toIndex?: number, options?: PullOptions): Promise<ChangesetIdWithIndex>;
  /** Adds the local changes to the history of the model. Returns the changeset that the model is at then. */
  pushChanges(key: string, description: string, options?: PushChangesOptions): Promise<ChangesetIdWithIndex>;
  /** Ends a pull while it downloads. The model stays as it is. */
  cancelPullChangesRequest(key: string): Promise<void>;
  cancelPushChangesRequest(key: string): Promise<void>;
}
