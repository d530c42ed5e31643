import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { TileTreeContentIds } from "#common/tile/TileProps.ts";
import type { LogLevel } from "#core/logging/LogLevel.ts";

export interface OpenSnapshotOptions {
  /** What the model is found by while it is open; made of its ids unless given. */
  readonly key?: string;
}

export interface OpenBriefcaseProps extends OpenSnapshotOptions {
  readonly fileName: string;
  readonly readonly?: boolean;
}

/** What can be undone and redone in an open model, and whether it has changes that no changeset has yet. */
export interface TxnState {
  readonly isUndoPossible: boolean;
  readonly isRedoPossible: boolean;
  readonly hasPendingTxns: boolean;
}

/** What a page may ask of the backend's library, on `ipcAppStrings.functionChannel`. */
export interface IpcAppFunctions {
  log(timestamp: number, level: LogLevel, category: string, message: string, metaData?: unknown): Promise<void>;
  /** Opens a model for reading. `fileName` is a name that the backend knows, or the path of a file for pages. */
  openSnapshot(fileName: string, options?: OpenSnapshotOptions): Promise<VarnixConnectionProps>;
  /** Opens a local copy of a model, to be written to unless it says otherwise. */
  openBriefcase(props: OpenBriefcaseProps): Promise<VarnixConnectionProps & { readonly briefcaseId: number }>;
  /** Closes a model. One that isn't open is no error. */
  closeVarnix(key: string): Promise<void>;
  /** Whether the page is told of changed geometry, model by model. Answers whether it is now. */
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
}
