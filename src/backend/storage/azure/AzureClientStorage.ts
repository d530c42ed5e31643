/*
 * Checks each request before any client exists, then lets a client for that one object do the
 * transfer. Both methods first compare the provider named in the input with Azure, then have the
 * factory turn the input into a client whose address already carries the access. A download ends
 * in the form that was asked for, an upload in a finished blob. The object keeps no state but the
 * factory, so calls don't depend on each other.
 */
import {
  ClientStorage,
  type DownloadInput,
  inputToStorageType,
  type TransferInput,
  type UploadInput,
} from "#backend/storage/ClientStorage.ts";
import {
  assertFileNotEmpty,
  assertTransfer,
  type TransferResults,
  type TransferType,
} from "#backend/storage/objects.ts";
import { createClientAbortSignal, streamToTransferType } from "#backend/storage/transfers.ts";
import { storageType } from "./AzureServerStorage.ts";
import { BlockBlobClientWrapperFactory } from "./blobClients.ts";

/** Reads and writes objects of Azure Blob Storage with the access that `AzureServerStorage` has given. */
export class AzureClientStorage extends ClientStorage {
  private readonly factory: BlockBlobClientWrapperFactory;

  constructor(factory = new BlockBlobClientWrapperFactory()) {
    super();
    this.factory = factory;
  }

  async download<T extends TransferType>(input: DownloadInput<T>): Promise<TransferResults[T]> {
    assertStorageType(input);
    const { transferType, localPath, abortSignal } = input;
    assertTransfer(transferType, localPath);
    const client = await this.factory.create(input);
    // The signal is adapted just when one was given; otherwise `undefined` goes on and the
    // download can't be aborted.
    const stream = await client.download(abortSignal && createClientAbortSignal(abortSignal));
    return streamToTransferType(stream, transferType, localPath);
  }

  async upload(input: UploadInput): Promise<void> {
    assertStorageType(input);
    const { data, headers } = input;
    // A string is a path, so an empty file is refused here, before a client is made.
    if (typeof data === "string") await assertFileNotEmpty(data);
    const client = await this.factory.create(input);
    await client.upload(data, undefined, headers);
  }
}

/** An access to another provider's store would only be refused, for no clear reason. */
function assertStorageType(input: TransferInput): void {
  const type = inputToStorageType(input);
  if (type !== storageType) throw new Error(`The object is in a store of type "${type}", not "${storageType}"`);
}
