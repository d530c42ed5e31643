import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import type { OpenSnapshotOptions } from "./IpcAppFunctions.ts";

/** The channel on which pages reach catalogs. */
export const catalogChannel = "catalogVarnix/ipc";

/** What a catalog says of itself. */
export interface CatalogManifest {
  readonly catalogName: string;
  readonly description?: string;
  readonly contactName?: string;
  /** The user who changed it last. */
  readonly lastEditedBy?: string;
}

export interface CatalogInfo {
  readonly manifest?: CatalogManifest;
  /** "0.0.0" for a file without one. */
  readonly version: string;
}

/** A catalog in a container, or a local file when there is none. */
export interface OpenCatalogArgs extends OpenSnapshotOptions {
  readonly dbName?: string;
  readonly containerId?: string;
  /** A range such as "^1.2.0"; the latest unless given. */
  readonly version?: string;
  readonly includePrerelease?: boolean;
  /** Looks for what others have published first. */
  readonly syncWithCloud?: boolean;
}

export interface CatalogVersion {
  readonly dbName: string;
  readonly version?: string;
}

export interface NewCatalogVersionArgs {
  readonly containerId: string;
  readonly fromDb?: { readonly dbName?: string; readonly version?: string };
  readonly versionType: "major" | "minor" | "patch" | "premajor" | "preminor" | "prepatch" | "prerelease";
  /** For pre-releases, such as "beta". */
  readonly identifier?: string;
}

export interface NewCatalogContainerArgs {
  readonly dbName?: string;
  readonly daxelId: string;
  readonly label: string;
  readonly description?: string;
  readonly manifest: CatalogManifest;
  /** The model file that is published as the first version. */
  readonly localCatalogFile: string;
  readonly version?: string;
}

export interface CatalogContainerProps {
  readonly baseUri: string;
  readonly containerId: string;
  readonly storageType: string;
}

/** What pages may ask about catalogs: models with content that is used again and again. */
export interface CatalogFunctions {
  createNewContainer(args: NewCatalogContainerArgs): Promise<CatalogContainerProps>;
  /** Needed before a version is created or changed. Others can't do so meanwhile. */
  acquireWriteLock(args: { readonly containerId: string; readonly username: string }): Promise<void>;
  /** Publishes what was changed, unless it is abandoned. The catalogs have to be closed. */
  releaseWriteLock(args: { readonly containerId: string; readonly abandon?: boolean }): Promise<void>;
  openReadonly(args: OpenCatalogArgs): Promise<VarnixConnectionProps>;
  openEditable(args: OpenCatalogArgs): Promise<VarnixConnectionProps>;
  /** Copies a version to the next one, to be changed there. */
  createNewVersion(
    args: NewCatalogVersionArgs,
  ): Promise<{ readonly oldDb: CatalogVersion; readonly newDb: CatalogVersion }>;
  getInfo(key: string): Promise<CatalogInfo>;
  updateCatalogManifest(key: string, manifest: CatalogManifest): Promise<void>;
}
