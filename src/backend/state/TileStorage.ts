import { getTileObjectReference, type ObjectReference } from "#common/tile/getTileObjectReference.ts";
import type { GuidString } from "#core/ids/Guid.ts";

/** A store of objects on the internet, as far as tiles need it. */
export interface TileObjectStore {
  /** Makes the place for the tiles of a model, where a store needs that. */
  createBaseDirectory?(baseDirectory: string): Promise<void>;
  upload(reference: ObjectReference, data: Uint8Array, metadata?: Readonly<Record<string, string>>): Promise<void>;
}

/** Puts finished tiles where pages fetch them without asking the backend. */
export class TileStorage {
  private readonly store: TileObjectStore;

  constructor(store: TileObjectStore) {
    this.store = store;
  }

  /** Prepares the store for the tiles of a model. */
  async initialize(varnixId: GuidString): Promise<void> {
    await this.store.createBaseDirectory?.(varnixId);
  }

  async uploadTile(
    varnixId: GuidString,
    changesetId: string,
    treeId: string,
    contentId: string,
    content: Uint8Array,
    guid?: string,
    metadata?: Readonly<Record<string, string>>,
  ): Promise<void> {
    const reference = getTileObjectReference(varnixId, changesetId, treeId, contentId, guid);
    await this.store.upload(reference, content, metadata);
  }
}
