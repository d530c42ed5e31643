import type { TerrainMesh } from "./TerrainSource.ts";

/** Returns the height of the ground at a place in a tile: `u` goes to the east and `v` to the north, both from 0 to 1. */
export function sampleHeight(mesh: TerrainMesh, u: number, v: number): number {
  const { indices, heights, minimumHeight, maximumHeight } = mesh;
  const [x, y] = [u * 32_767, v * 32_767];
  for (let i = 0; i < indices.length; i += 3) {
    const [a, b, c] = [indices[i], indices[i + 1], indices[i + 2]];
    const [toBx, toBy] = [mesh.u[b] - mesh.u[a], mesh.v[b] - mesh.v[a]];
    const [toCx, toCy] = [mesh.u[c] - mesh.u[a], mesh.v[c] - mesh.v[a]];
    const area = toBx * toCy - toCx * toBy;
    if (area === 0) continue;
    const [atX, atY] = [x - mesh.u[a], y - mesh.v[a]];
    const towardsB = (atX * toCy - toCx * atY) / area;
    const towardsC = (toBx * atY - atX * toBy) / area;
    // A place on a side belongs to both triangles: rounding must not leave it to none.
    if (towardsB < -1e-9 || towardsC < -1e-9 || towardsB + towardsC > 1 + 1e-9) continue;
    const height = heights[a] + towardsB * (heights[b] - heights[a]) + towardsC * (heights[c] - heights[a]);
    return minimumHeight + (height / 32_767) * (maximumHeight - minimumHeight);
  }
  return minimumHeight;
}
