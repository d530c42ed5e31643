/** A small text that changes over time. */
export interface StoredRecord {
  readonly text: string;
  /** Another one after each change. */
  readonly state: string;
}

/**
 * Where the parts of one container lie: records, which change, and blocks of bytes, which never do, since a block's name
 * is the hash of its bytes.
 */
export interface CloudStorage {
  readRecord(name: string): Promise<StoredRecord | undefined>;
  /**
   * Replaces a record that is still in the state that the caller knows, or makes one that isn't there. Returns
   * `undefined` when another writer was faster.
   */
  writeRecord(name: string, text: string, knownState: string | undefined): Promise<StoredRecord | undefined>;
  readBlock(name: string): Promise<Uint8Array | undefined>;
  writeBlock(name: string, bytes: Uint8Array): Promise<void>;
  /** Does nothing when there is none. */
  removeBlock(name: string): Promise<void>;
}
