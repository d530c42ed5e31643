import type { MeshStore } from "./LargeMesh.ts";

/** In bytes. What was written last stays in any case: it may be one very large mesh. */
const maxSize = 256 * 2 ** 20;

interface OwnedMeshes {
  readonly levels: Map<string, Uint8Array>;
  size: number;
}

/** Keeps meshes in memory, where the disk has no place for them. */
export class MeshMemory implements MeshStore {
  /** Keyed by owner and version; what was written last comes last. */
  private readonly owners = new Map<string, OwnedMeshes>();
  private size = 0;

  readMesh(owner: string, version: number, part: number, level: number): Uint8Array | undefined {
    return this.owners.get(`${owner} ${version}`)?.levels.get(`${part} ${level}`);
  }

  writeMeshes(owner: string, version: number, part: number, levels: ReadonlyMap<number, Uint8Array>): void {
    const key = `${owner} ${version}`;
    const meshes = this.owners.get(key) ?? { levels: new Map(), size: 0 };
    this.owners.delete(key);
    this.owners.set(key, meshes);
    for (const [level, bytes] of levels) {
      meshes.levels.set(`${part} ${level}`, bytes);
      meshes.size += bytes.length;
      this.size += bytes.length;
    }
    for (const [oldest, { size }] of this.owners) {
      if (this.size <= maxSize || oldest === key) break;
      this.owners.delete(oldest);
      this.size -= size;
    }
  }
}
