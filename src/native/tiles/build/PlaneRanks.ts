import type { Range3d } from "#geometry/foundation/Range3d.ts";

/** How far the middles of a pane and its frame lie apart at most, in parts of their size. */
const maxDistance = 0.15;
/** In crowds, only this many are compared with each other. */
const maxCompared = 8;
/** There are 32 ranks: four for each of eight size classes. */
const maxRank = 31;
/** A power of two. Cells that are far apart may share a place in the table. */
const cellCount = 2 ** 14;

/**
 * Ranks bodies of different elements that may lie in one plane, see `TileBuilder.rankBody`. There are too few ranks for all sizes:
 * of two around the same middle, the smaller one gets the lower rank, however little smaller it is.
 */
export class PlaneRanks {
  /** For each body: the middle of its element, its cover, its rank, and where the one before it in its cell begins; -1 for none. */
  private readonly bodies: number[] = [];
  /** Where the last body of each cell begins. */
  private readonly cells = new Int32Array(cellCount).fill(-1);

  /**
   * Returns the rank of a body.
   * @param range around its element
   * @param wanted the rank that it gets unless there are others around its middle
   */
  add({ low, high }: Range3d, cover: number, sizeClass: number, wanted: number): number {
    const { bodies, cells } = this;
    const size = 2 ** (sizeClass - 2);
    const slack = maxDistance * size;
    const x = (low.x + high.x) / 2;
    const y = (low.y + high.y) / 2;
    const z = (low.z + high.z) / 2;
    let least = 0;
    let most = maxRank;
    const startX = Math.floor((x - slack) / size);
    const startY = Math.floor((y - slack) / size);
    const startZ = Math.floor((z - slack) / size);
    const stepsX = Math.floor((x + slack) / size) - startX;
    const stepsY = Math.floor((y + slack) / size) - startY;
    const stepsZ = Math.floor((z + slack) / size) - startZ;
    // Most have all that is near in their own cell. Steps are counted by themselves: 1 more than a huge number is the same number.
    for (let i = 0; i <= stepsX; i++)
      for (let j = 0; j <= stepsY; j++)
        for (let k = 0; k <= stepsZ; k++) {
          let at = cells[findCell(startX + i, startY + j, startZ + k, sizeClass)];
          for (let compared = 0; at >= 0 && compared < maxCompared; compared++, at = bodies[at + 5]) {
            const distance = Math.max(
              Math.abs(bodies[at] - x),
              Math.abs(bodies[at + 1] - y),
              Math.abs(bodies[at + 2] - z),
            );
            if (distance > slack) continue;
            if (bodies[at + 3] < cover) least = Math.max(least, bodies[at + 4] + 1);
            if (bodies[at + 3] > cover) most = Math.min(most, bodies[at + 4] - 1);
          }
        }
    const rank = Math.min(Math.max(wanted, least, 0), Math.max(most, 0));
    const cell = findCell(Math.floor(x / size), Math.floor(y / size), Math.floor(z / size), sizeClass);
    const start = bodies.length;
    bodies.push(x, y, z, cover, rank, cells[cell]);
    cells[cell] = start;
    return rank;
  }
}

function findCell(x: number, y: number, z: number, sizeClass: number): number {
  const mixed =
    Math.imul(x, 0x9e3779b1) ^ Math.imul(y, 0x85ebca6b) ^ Math.imul(z, 0xc2b2ae35) ^ Math.imul(sizeClass, 0x27d4eb2f);
  return (mixed ^ (mixed >>> 15)) & (cellCount - 1);
}
