import { ConfigError } from "./dependencies/checkedValues.ts";
import { type DependencyConfig, NamedDependency } from "./dependencies/Dependency.ts";
import type { DIContainer } from "./dependencies/DIContainer.ts";
import type {
  ExpiryOptions,
  ObjectDirectory,
  ObjectReference,
  TransferConfig,
  TransferData,
  TransferResults,
  TransferType,
} from "./objects.ts";
import { Types } from "./Types.ts";

export type Metadata = Readonly<Record<string, string>>;

/** The headers with which browsers and caches get an object. */
export interface ObjectHeaders {
  readonly contentType?: string;
  readonly contentEncoding?: string;
  readonly cacheControl?: string;
}

export interface ObjectProperties extends ObjectHeaders {
  readonly reference: ObjectReference;
  readonly lastModified?: Date;
  /** In bytes. */
  readonly size?: number;
  readonly metadata?: Metadata;
}

export interface MultipartOptions {
  readonly partSize?: number;
  /** How many parts are sent at once. */
  readonly queueSize?: number;
}

/** Keeps named objects in a store on the internet, with the key of that store. */
export abstract class ServerStorage {
  abstract download<T extends TransferType>(
    reference: ObjectReference,
    transferType: T,
    localPath?: string,
  ): Promise<TransferResults[T]>;
  abstract upload(
    reference: ObjectReference,
    data: TransferData,
    metadata?: Metadata,
    headers?: ObjectHeaders,
  ): Promise<void>;
  abstract uploadInMultipleParts(
    reference: ObjectReference,
    data: TransferData,
    options?: MultipartOptions,
    headers?: ObjectHeaders,
  ): Promise<void>;
  abstract getObjectProperties(reference: ObjectReference): Promise<ObjectProperties>;
  abstract objectExists(reference: ObjectReference): Promise<boolean>;
  abstract deleteObject(reference: ObjectReference): Promise<void>;
  abstract listObjects(directory: ObjectDirectory): AsyncIterable<ObjectReference>;
  /** Waits until the copy is complete. */
  abstract copyObject(
    sourceStorage: ServerStorage,
    sourceReference: ObjectReference,
    targetReference: ObjectReference,
  ): Promise<void>;

  /** Does nothing when it is there. */
  abstract createBaseDirectory(baseDirectory: string): Promise<void>;
  abstract deleteBaseDirectory(baseDirectory: string): Promise<void>;

  /** Returns an address with which anybody can read the object until it expires. */
  abstract getDownloadUrl(reference: ObjectReference, expiry?: ExpiryOptions): Promise<string>;
  abstract getUploadUrl(reference: ObjectReference, expiry?: ExpiryOptions): Promise<string>;
  abstract getDownloadConfig(directory: ObjectDirectory, expiry?: ExpiryOptions): Promise<TransferConfig>;
  abstract getUploadConfig(directory: ObjectDirectory, expiry?: ExpiryOptions): Promise<TransferConfig>;
  /** Returns full access to the objects of a directory. */
  abstract getDirectoryAccessConfig(directory: ObjectDirectory, expiry?: ExpiryOptions): Promise<TransferConfig>;
}

/** Offers the storage of a provider under a name. */
export abstract class ServerStorageDependency<
  Config extends DependencyConfig = DependencyConfig,
> extends NamedDependency<Config> {
  readonly dependencyType = "ServerStorage";

  override registerInstance(container: DIContainer, config: Config): void {
    if (!config.instanceName) throw new ConfigError("instanceName");
    super.registerInstance(container, config);
  }

  protected _registerInstance(container: DIContainer, child: DIContainer, { instanceName = "" }: Config): void {
    this.bindNamed(container, child, Types.Server.serverStorage, instanceName);
  }
}
