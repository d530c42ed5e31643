/*
 * Maps the storage's directories and names to Azure containers and blobs, and signs accesses for
 * those who lack the account key. Transfers go through `getClient`, which checks the directory and
 * wraps a client for one blob; questions about a blob use the service client directly. Addresses
 * and configurations both end in `sign`, which needs the key, and this is why the configuration is
 * kept beside the client. References are checked before they become part of a blob name or a
 * signature.
 */
import type { BlobSASSignatureValues } from "@azure/storage-blob";
import {
  assertFileNotEmpty,
  assertRelativeDirectory,
  assertTransfer,
  type ExpiryOptions,
  getExpiryDate,
  getObjectPath,
  type ObjectDirectory,
  type ObjectReference,
  type TransferConfig,
  type TransferData,
  type TransferResults,
  type TransferType,
} from "#backend/storage/objects.ts";
import {
  type Metadata,
  type MultipartOptions,
  type ObjectHeaders,
  type ObjectProperties,
  ServerStorage,
} from "#backend/storage/ServerStorage.ts";
import { streamToTransferType } from "#backend/storage/transfers.ts";
import { BlobServiceClientWrapper, BlockBlobClientWrapper } from "./blobClients.ts";

export interface AzureServerStorageConfig {
  readonly accountName: string;
  /** Signs accesses. It never leaves this process. */
  readonly accountKey: string;
  readonly baseUrl: string;
}

/** What its accesses name as their provider. */
export const storageType = "azure";

/** @param provider the package "@azure/storage-blob" */
export function createAzureServerStorage(
  { BlobServiceClient, StorageSharedKeyCredential }: typeof import("@azure/storage-blob"),
  config: AzureServerStorageConfig,
): AzureServerStorage {
  // With this credential the service client authorizes its own requests. Accesses for others are
  // signed separately, in `sign`.
  const credential = new StorageSharedKeyCredential(config.accountName, config.accountKey);
  const client = new BlobServiceClient(config.baseUrl, credential);
  return new AzureServerStorage(config, new BlobServiceClientWrapper(client));
}

/** Keeps objects in Azure Blob Storage. Base directories are its containers. */
export class AzureServerStorage extends ServerStorage {
  private readonly config: AzureServerStorageConfig;
  private readonly client: BlobServiceClientWrapper;

  constructor(config: AzureServerStorageConfig, client: BlobServiceClientWrapper) {
    super();
    this.config = config;
    this.client = client;
  }

  /** Loads the provider's package, which hosts without such a store don't need. */
  static async create(config: AzureServerStorageConfig): Promise<AzureServerStorage> {
    return createAzureServerStorage(await import("@azure/storage-blob"), config);
  }

  async download<T extends TransferType>(
    reference: ObjectReference,
    transferType: T,
    localPath?: string,
  ): Promise<TransferResults[T]> {
    // The directory and the transfer type are both checked before a request is sent, so a wrong
    // argument fails with its own message even when the object is missing.
    const client = this.getClient(reference);
    assertTransfer(transferType, localPath);
    return streamToTransferType(await client.download(), transferType, localPath);
  }

  async upload(
    reference: ObjectReference,
    data: TransferData,
    metadata?: Metadata,
    headers?: ObjectHeaders,
  ): Promise<void> {
    const client = this.getClient(reference);
    // `getClient` has already checked the directory, so a bad directory is reported before the
    // file is looked at. Buffers and streams aren't checked for emptiness.
    if (typeof data === "string") await assertFileNotEmpty(data);
    await client.upload(data, metadata, headers);
  }

  async uploadInMultipleParts(
    reference: ObjectReference,
    data: TransferData,
    options?: MultipartOptions,
    headers?: ObjectHeaders,
  ): Promise<void> {
    const client = this.getClient(reference);
    if (typeof data === "string") await assertFileNotEmpty(data);
    await client.uploadInMultipleParts(data, options, headers);
  }

  async getObjectProperties(reference: ObjectReference): Promise<ObjectProperties> {
    assertRelativeDirectory(reference.relativeDirectory);
    const properties = await this.client.getBlobClient(reference).getProperties();
    const { lastModified, contentLength, metadata, contentEncoding, contentType, cacheControl } = properties;
    // Passes on the given reference rather than one parsed from the blob's name, and renames
    // `contentLength` to `size`.
    return { reference, lastModified, size: contentLength, metadata, contentEncoding, contentType, cacheControl };
  }

  async objectExists(reference: ObjectReference): Promise<boolean> {
    assertRelativeDirectory(reference.relativeDirectory);
    return this.client.getBlobClient(reference).exists();
  }

  async deleteObject(reference: ObjectReference): Promise<void> {
    assertRelativeDirectory(reference.relativeDirectory);
    await this.client.getBlobClient(reference).delete();
  }

  async *listObjects({ baseDirectory, relativeDirectory }: ObjectDirectory): AsyncGenerator<ObjectReference> {
    assertRelativeDirectory(relativeDirectory);
    // The slash at the end keeps neighbours out: "2026/may" alone would also match "2026/mayor/x".
    // Without a directory there is no prefix, and the whole container is listed.
    const prefix = relativeDirectory === undefined ? undefined : `${relativeDirectory}/`;
    // The flat listing also returns blobs of deeper directories, and fetches further pages as the
    // caller iterates.
    for await (const { name } of this.client.client.getContainerClient(baseDirectory).listBlobsFlat({ prefix })) {
      // Splits at the last slash, the reverse of `getObjectPath`. For "2026/may/crane 1.txt" it is
      // at 8, which gives "2026/may" and "crane 1.txt". For "copy" it is -1: the directory is left
      // out, and `slice(0)` keeps the whole name.
      const end = name.lastIndexOf("/");
      yield {
        baseDirectory,
        ...(end > 0 && { relativeDirectory: name.slice(0, end) }),
        objectName: name.slice(end + 1),
      };
    }
  }

  async copyObject(
    sourceStorage: ServerStorage,
    sourceReference: ObjectReference,
    targetReference: ObjectReference,
  ): Promise<void> {
    // Both references are checked first, so that a bad target is refused before an access to the
    // source is signed.
    for (const { relativeDirectory } of [sourceReference, targetReference]) assertRelativeDirectory(relativeDirectory);
    if (!(sourceStorage instanceof AzureServerStorage))
      throw new Error("Source storage must be an instance of AzureServerStorage to use copyObject method.");
    // The service fetches the source by itself, so it gets a signed address. This lets the source
    // belong to another account. No expiry is passed, so the address is valid for the default
    // hour.
    const url = await sourceStorage.getDownloadUrl(sourceReference);
    // This resolves once the copy has been started. The service goes on in the background, and the
    // caller may rely on the target only after the polling below.
    const copy = await this.client.getBlobClient(targetReference).beginCopyFromURL(url);
    await copy.pollUntilDone();
  }

  async createBaseDirectory(baseDirectory: string): Promise<void> {
    await this.client.client.getContainerClient(baseDirectory).createIfNotExists();
  }

  async deleteBaseDirectory(baseDirectory: string): Promise<void> {
    await this.client.client.getContainerClient(baseDirectory).deleteIfExists();
  }

  getDownloadUrl(reference: ObjectReference, expiry?: ExpiryOptions): Promise<string> {
    return this.getUrl(reference, "r", expiry);
  }

  getUploadUrl(reference: ObjectReference, expiry?: ExpiryOptions): Promise<string> {
    return this.getUrl(reference, "w", expiry);
  }

  getDownloadConfig(directory: ObjectDirectory, expiry?: ExpiryOptions): Promise<TransferConfig> {
    return this.getConfig(directory, "r", expiry);
  }

  getUploadConfig(directory: ObjectDirectory, expiry?: ExpiryOptions): Promise<TransferConfig> {
    return this.getConfig(directory, "w", expiry);
  }

  getDirectoryAccessConfig(directory: ObjectDirectory, expiry?: ExpiryOptions): Promise<TransferConfig> {
    // The letters stand for read, write, delete and list.
    return this.getConfig(directory, "rwdl", expiry);
  }

  /**
   * Transfers get their client here, so the directory is checked before the blob's name is put
   * together.
   */
  private getClient(reference: ObjectReference): BlockBlobClientWrapper {
    assertRelativeDirectory(reference.relativeDirectory);
    return new BlockBlobClientWrapper(this.client.getBlockBlobClient(reference));
  }

  /**
   * Signs for exactly one blob. The signature covers the plain name, while the client's `url` has
   * it percent-encoded: "crane 1.txt" is signed as it is and appears as "crane%201.txt". A
   * signature over the encoded name would not match.
   */
  private async getUrl(reference: ObjectReference, permissions: string, expiry?: ExpiryOptions): Promise<string> {
    assertRelativeDirectory(reference.relativeDirectory);
    const { BlobSASPermissions } = await import("@azure/storage-blob");
    const signature = await this.sign({
      containerName: reference.baseDirectory,
      blobName: getObjectPath(reference),
      permissions: BlobSASPermissions.parse(permissions),
      expiresOn: getExpiryDate(expiry),
    });
    return `${this.client.getBlockBlobClient(reference).url}?${signature}`;
  }

  private async getConfig(
    { baseDirectory, relativeDirectory }: ObjectDirectory,
    permissions: string,
    expiry?: ExpiryOptions,
  ): Promise<TransferConfig> {
    assertRelativeDirectory(relativeDirectory);
    const { ContainerSASPermissions } = await import("@azure/storage-blob");
    // Computed once, so that the time in the signature and the `expiration` that the receiver sees
    // are the same. A second call would give a slightly later one.
    const expiration = getExpiryDate(expiry);
    const authentication = await this.sign({
      containerName: baseDirectory,
      permissions: ContainerSASPermissions.parse(permissions),
      expiresOn: expiration,
    });
    return { storageType, authentication, expiration, baseUrl: this.config.baseUrl };
  }

  /**
   * Works without a request: the signature is computed here from the values and the key. The
   * result is a query string without "?", which callers put between it and the address. It holds
   * the signature, but not the key itself.
   */
  private async sign(values: BlobSASSignatureValues): Promise<string> {
    const { generateBlobSASQueryParameters, StorageSharedKeyCredential } = await import("@azure/storage-blob");
    const { accountName, accountKey } = this.config;
    return generateBlobSASQueryParameters(values, new StorageSharedKeyCredential(accountName, accountKey)).toString();
  }
}
