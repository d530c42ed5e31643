import type { StreamContent } from "#native/tiles/bodies/Body.ts";

/** How many bytes of streams one half of the cache holds. What was read from them takes some times as much. */
const halfSize = 2 ** 23;
/** Counted for each stream besides its bytes: what is read from a short one is much larger. */
const contentSize = 1000;

/**
 * Geometry streams that were read, by their text or bytes: repeated elements have the same ones. When the newer half is full,
 * the older one goes; what is still in use has moved to the newer one by then.
 */
export class StreamCache {
  private newer = new Map<string, StreamContent>();
  private older = new Map<string, StreamContent>();
  private size = 0;

  /** @param read is called when the stream isn't in the cache */
  get(stream: string | Uint8Array, read: () => StreamContent): StreamContent {
    const key =
      typeof stream === "string"
        ? stream
        : Buffer.from(stream.buffer, stream.byteOffset, stream.length).toString("latin1");
    const present = this.newer.get(key);
    if (present) return present;
    const content = this.older.get(key) ?? read();
    if (this.size > halfSize) {
      this.older = this.newer;
      this.newer = new Map();
      this.size = 0;
    }
    this.newer.set(key, content);
    this.size += key.length + contentSize;
    return content;
  }
}
