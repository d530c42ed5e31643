import { getTileObjectReference, type ObjectReference } from "#common/tile/getTileObjectReference.ts";
import type { GuidString } from "#core/ids/Guid.ts";

/** A store of objects on the internet, as far as tiles need it. */
export interface TileObjectStore {
  upload(reference: ObjectReference, data: Uint8Array, metadata?: Readonly<Record<string, string>>): Promise<void>;
}

/** Puts finished tiles where pages fetch them without asking the backend. */
export class TileStorage {
  private readonly store: TileObjectStore;

  constructor(store: TileObjectStore) {
    this.store = store;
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
