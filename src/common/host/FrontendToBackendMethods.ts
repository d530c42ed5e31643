import type { SchemaState } from "#common/element/SchemaState.ts";
import type { CoordinateReferenceSystem } from "#common/geo/CoordinateReferenceSystem.ts";
import type { CoordinateSystemDefinition } from "#common/geo/CoordinateSystemDefinition.ts";
import type { DownloadOptions, OpenBriefcaseProps } from "#common/ipc/IpcAppFunctions.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { FormatSet } from "#quantity/format/FormatsProvider.ts";
import type { LocalChangeGroup, LocalCopyProps } from "./LocalChanges.ts";
import type { SessionPlugin } from "./RootToBackend.ts";
import type { SharedSettingsMethods } from "./SharedSettingsMethods.ts";

/** A copy of a shared model on this machine. It can be opened with this record. */
export interface LocalBriefcaseProps extends OpenBriefcaseProps {
  readonly varnixId: GuidString;
  readonly briefcaseId: number;
}

/** The id of an element, with new values by the names of its record. `null` takes a value away. */
export type ElementChange = { readonly id: Id64String } & Readonly<Record<string, unknown>>;

/** What the page may ask of the backend's application interface, on `backendChannel`. */
export interface FrontendToBackendMethods extends SharedSettingsMethods {
  /** Runs the backend part of an app, if it has one. Rejects with what it throws. */
  activateAppBackend(appId: string): Promise<void>;
  deactivateAppBackend(appId: string): Promise<void>;
  /** What an app's backend has prepared for its page; `undefined` while there is none. It is the startup app unless named. */
  getFrontendInitData(appId?: string): Promise<object | undefined>;
  /** Whether the startup app itself chooses the project. */
  getIsDaxelSelectionDisabled(): Promise<boolean>;
  /** The apps of the profile besides the startup app. */
  getSessionPlugins(): Promise<readonly SessionPlugin[] | undefined>;

  /** Tells in which units and formats people want quantities, such as those in the texts of models. */
  setFormatSet(formatSet: FormatSet): Promise<void>;

  /** In bytes, of what an address of the cloud services leads to. */
  getFileSizeFromUrl(url: string): Promise<number>;
  /** The coordinate systems in which models can be surveyed. */
  getCoordinateReferenceSystems(): Promise<CoordinateReferenceSystem[]>;

  /**
   * Finds a coordinate system by its code in the EPSG registry, or one of longitude and latitude by its name; `undefined`
   * for one that can't be used.
   * @param place is where it will be used, in degrees; the middle of its area without one
   */
  findCoordinateSystem(system: number | string, place?: XAndY): Promise<CoordinateSystemDefinition | undefined>;

  // Local copies of shared models

  /** `isCached` is false when there is no local copy of the model. */
  getBriefcaseProps(
    varnixId: GuidString,
  ): Promise<(LocalBriefcaseProps & { readonly isCached: true }) | { readonly isCached: false }>;
  /** The local copies of all models. */
  getLocalCopies(): Promise<LocalCopyProps[]>;
  /** What was changed in an open model and not sent. */
  getLocalChanges(key: string): Promise<LocalChangeGroup[]>;
  /** Returns the local copy of a model, which is downloaded unless it is there. */
  downloadBriefcase(varnixId: GuidString, options?: DownloadOptions): Promise<LocalBriefcaseProps>;
  cancelDownloadBriefcase(varnixId: GuidString): Promise<void>;
  /**
   * Tells the root to ask people whether the local copy of a model may be deleted, if changes would be lost that were never
   * pushed. The name is shown where a damaged copy doesn't tell its own.
   */
  confirmBriefcaseDeletion(varnixId: GuidString, name: string): Promise<boolean>;
  /** Deletes the local copy with all changes that were never pushed. People are asked unless they have agreed to it. */
  deleteBriefcase(varnixId: GuidString): Promise<void>;
  /** Brings the schemas of a local copy that isn't open in line with this program, where it can't be opened otherwise. */
  upgradeSchemas(props: OpenBriefcaseProps): Promise<SchemaState>;
  /** Makes a shared model in a project of the building that comes with the host. Returns the model's id. */
  copySampleToDaxel(daxelId: GuidString, varnixName: string): Promise<GuidString>;
  /** Makes an open briefcase the active one of the backend. */
  setBriefcase(key: string): Promise<void>;
  /**
   * Changes elements of an open model in one transaction, which can be undone, after locking them. Either all are changed
   * or none. Fails with a `ConflictingLocksError` while somebody else is changing one of them.
   */
  updateElements(key: string, changes: readonly ElementChange[]): Promise<void>;
  /** Cancels the large change, undo or redo of an open model that is under way. The model stays as it was before. */
  cancelChange(key: string): Promise<void>;
  /** Gives back all locks that an open model holds. Refused while it has local changes. */
  releaseAllLocks(key: string): Promise<void>;
  /**
   * Takes all locks from another copy of an open model, which a `ConflictingLocksError` names. For copies that are lost: ask
   * people whether they are sure, since somebody may still be working there. The open model keeps its own locks.
   */
  revokeLocks(key: string, briefcaseId: number): Promise<void>;
}
