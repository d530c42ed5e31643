/*
 * Wraps the clients of the provider's package so that the storages deal in references and in three
 * kinds of data. A reference becomes a container and a blob path; bytes, streams and file paths
 * all pass through one `send`. Holders of the account key start from the service client, others
 * from the factory, which builds a complete address from their access. Both ways end in the same
 * wrapper for one blob. The package is imported as types at the top and loaded in the factory,
 * when it is first needed.
 */
import { createReadStream } from "node:fs";
import { Readable } from "node:stream";
import type {
  BlobClient,
  BlobServiceClient,
  BlockBlobClient,
  BlockBlobParallelUploadOptions,
} from "@azure/storage-blob";
import { isUrlTransferInput, type TransferInput } from "#backend/storage/ClientStorage.ts";
import {
  assertRelativeDirectory,
  getObjectPath,
  type ObjectReference,
  type TransferData,
} from "#backend/storage/objects.ts";
import type { Metadata, MultipartOptions, ObjectHeaders } from "#backend/storage/ServerStorage.ts";

/** Finds the objects of an account. */
export class BlobServiceClientWrapper {
  readonly client: BlobServiceClient;

  constructor(client: BlobServiceClient) {
    this.client = client;
  }

  getBlobClient(reference: ObjectReference): BlobClient {
    return this.client.getContainerClient(reference.baseDirectory).getBlobClient(getObjectPath(reference));
  }

  getBlockBlobClient(reference: ObjectReference): BlockBlobClient {
    return this.getBlobClient(reference).getBlockBlobClient();
  }
}

/** Files are sent in parts: how many bytes each has, and how many are sent at once. */
const defaultPartSize = 8 * 2 ** 20;
/**
 * With the default size, 4 parts of 8,388,608 bytes make 33,554,432 bytes on their way at once.
 * Raising either number raises the memory that a stream needs.
 */
const defaultQueueSize = 4;

/** Reads and writes one object. */
export class BlockBlobClientWrapper {
  private readonly client: BlockBlobClient;

  constructor(client: BlockBlobClient) {
    this.client = client;
  }

  async download(abortSignal?: AbortSignal): Promise<Readable> {
    // Leaving offset and count undefined asks for the whole blob.
    const { readableStreamBody } = await this.client.download(undefined, undefined, { abortSignal });
    // Turns the package's more general stream type into a `Readable`. Without a body the result is
    // an empty stream, so callers need no special case.
    return readableStreamBody ? Readable.from(readableStreamBody) : Readable.from([]);
  }

  async upload(data: TransferData, metadata?: Metadata, headers?: ObjectHeaders): Promise<void> {
    // The copy turns the read-only record into one that the package's type accepts. Missing
    // metadata stays undefined.
    await this.send(data, {}, { metadata: metadata && { ...metadata }, ...toOptions(headers) });
  }

  async uploadInMultipleParts(
    data: TransferData,
    options: MultipartOptions = {},
    headers?: ObjectHeaders,
  ): Promise<void> {
    await this.send(data, options, toOptions(headers));
  }

  private async send(
    data: TransferData,
    { partSize = defaultPartSize, queueSize = defaultQueueSize }: MultipartOptions,
    options: Pick<BlockBlobParallelUploadOptions, "metadata" | "blobHTTPHeaders">,
  ): Promise<void> {
    // A `Buffer` is a `Uint8Array` too and takes this way. Bytes in memory can be cut into parts
    // without copying them through a stream.
    if (data instanceof Uint8Array)
      await this.client.uploadData(data, { ...options, blockSize: partSize, concurrency: queueSize });
    else {
      // A string is a path, not content. The file is read as a stream, so it needn't fit into
      // memory.
      const stream = typeof data === "string" ? createReadStream(data) : data;
      await this.client.uploadStream(stream, partSize, queueSize, options);
    }
  }
}

/**
 * Without headers the fields are all undefined, and the upload sets none of them.
 */
function toOptions({ contentType, contentEncoding, cacheControl }: ObjectHeaders = {}) {
  const blobHTTPHeaders = {
    blobContentType: contentType,
    blobContentEncoding: contentEncoding,
    blobCacheControl: cacheControl,
  };
  return { blobHTTPHeaders };
}

/** Makes clients for those who have access to an object, but not the key of its store. */
export class BlockBlobClientWrapperFactory {
  async create(input: TransferInput): Promise<BlockBlobClientWrapper> {
    const { BlockBlobClient } = await import("@azure/storage-blob");
    return new BlockBlobClientWrapper(new BlockBlobClient(getObjectUrl(input)));
  }
}

/**
 * An address is used as it is, since it already carries its access. Otherwise it is put together
 * from the configuration: "2026/may" and "crane 1.txt" in "site" give
 * "<baseUrl>/site/2026/may/crane%201.txt?<authentication>".
 */
function getObjectUrl(input: TransferInput): string {
  if (isUrlTransferInput(input)) return input.url;
  const { transferConfig, reference } = input;
  assertRelativeDirectory(reference.relativeDirectory);
  // Encodes name by name, so that the slashes between them remain. An unencoded "?" or "#" in a
  // name would end the path early.
  const path = getObjectPath(reference).split("/").map(encodeURIComponent).join("/");
  return `${transferConfig.baseUrl}/${reference.baseDirectory}/${path}?${transferConfig.authentication}`;
}
