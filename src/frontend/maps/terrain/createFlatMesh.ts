/*
 * Builds a square grid of triangles at height 0 and keeps it by its number of cells. Callers with
 * the same number get the same object, so none may change its arrays.
 */
import type { TerrainMesh } from "./TerrainSource.ts";

const meshes = new Map<number, TerrainMesh>();

/** Returns ground without heights, of this many cells along each side. The mesh is shared. */
export function createFlatMesh(numCells: number): TerrainMesh {
  const known = meshes.get(numCells);
  if (known) return known;
  const numColumns = numCells + 1;
  const u = new Uint16Array(numColumns ** 2);
  const v = new Uint16Array(u.length);
  // Vertex numbers fit in 16 bits up to 255 cells a side, which make 256 * 256 vertices.
  const indices = new Uint16Array(6 * numCells ** 2);
  for (let row = 0, i = 0, at = 0; row < numColumns; row++)
    for (let column = 0; column < numColumns; column++, i++) {
      u[i] = Math.round((32767 * column) / numCells);
      v[i] = Math.round((32767 * row) / numCells);
      if (row === numCells || column === numCells) continue;
      // With one cell this gives 0, 1, 2 and 1, 3, 2, both counterclockwise with north up.
      indices.set([i, i + 1, i + numColumns, i + 1, i + numColumns + 1, i + numColumns], at);
      at += 6;
    }
  const getSide = (start: number, step: number) => Uint16Array.from({ length: numColumns }, (_, i) => start + i * step);
  const mesh: TerrainMesh = {
    u,
    v,
    heights: new Uint16Array(u.length),
    minimumHeight: 0,
    maximumHeight: 0,
    indices,
    edges: [getSide(0, numColumns), getSide(0, 1), getSide(numCells, numColumns), getSide(numCells * numColumns, 1)],
  };
  meshes.set(numCells, mesh);
  return mesh;
}
