import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import type { LogLevel } from "#core/logging/LogLevel.ts";

export interface OpenSnapshotOptions {
  /** What the model is found by while it is open; made of its ids unless given. */
  readonly key?: string;
}

export interface OpenBriefcaseProps extends OpenSnapshotOptions {
  readonly fileName: string;
  readonly readonly?: boolean;
}

/** What a page may ask of the backend's library, on `ipcAppStrings.functionChannel`. */
export interface IpcAppFunctions {
  log(timestamp: number, level: LogLevel, category: string, message: string, metaData?: unknown): Promise<void>;
  /** Opens a model for reading. `fileName` is a name that the backend knows, or the path of a file for pages. */
  openSnapshot(fileName: string, options?: OpenSnapshotOptions): Promise<VarnixConnectionProps>;
  /** Opens a local copy of a model, to be written to unless it says otherwise. */
  openBriefcase(props: OpenBriefcaseProps): Promise<VarnixConnectionProps>;
  /** Closes a model. One that isn't open is no error. */
  closeVarnix(key: string): Promise<void>;
  /** Whether the page is told of changed geometry, model by model. Answers whether it is now. */
  toggleGraphicalEditingScope(key: string, startSession: boolean): Promise<boolean>;
  /** Undoes all that was changed in a local copy since its last changeset. */
  reverseAllTxn(key: string): Promise<void>;
}
