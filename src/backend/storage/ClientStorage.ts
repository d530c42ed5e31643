import type { ObjectReference, TransferConfig, TransferData, TransferResults, TransferType } from "./objects.ts";
import type { ObjectHeaders } from "./ServerStorage.ts";

/** An object by an address that has its own access. */
export interface UrlTransferInput {
  readonly url: string;
  readonly storageType: string;
}

/** An object of a store that one has access to. */
export interface ConfigTransferInput {
  readonly transferConfig: TransferConfig;
  readonly reference: ObjectReference;
}

export type TransferInput = UrlTransferInput | ConfigTransferInput;

export type DownloadInput<T extends TransferType = TransferType> = TransferInput & {
  readonly transferType: T;
  readonly localPath?: string;
  readonly abortSignal?: AbortSignal;
};

export type UploadInput = TransferInput & { readonly data: TransferData; readonly headers?: ObjectHeaders };

/** Reads and writes objects with the access that a server storage has given. */
export abstract class ClientStorage {
  abstract download<T extends TransferType>(input: DownloadInput<T>): Promise<TransferResults[T]>;
  abstract upload(input: UploadInput): Promise<void>;
}

export function isUrlTransferInput(input: object): input is UrlTransferInput {
  return "url" in input && "storageType" in input && input.url !== undefined && input.storageType !== undefined;
}

/** Returns the provider of the store, such as "azure". */
export function inputToStorageType(input: TransferInput): string {
  return isUrlTransferInput(input) ? input.storageType : input.transferConfig.storageType;
}
