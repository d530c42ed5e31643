/**
 * Names a tile of a map. Its children have the next level, twice its column and row, and one more each. Level −1 is the root
 * of a tree of tiles, which covers the whole earth.
 */
export interface QuadId {
  readonly level: number;
  readonly column: number;
  readonly row: number;
}

/** Functions over the names of tiles. */
export const QuadId = {
  /** Returns a text that is unique among the tiles of one map. */
  getTileContentId(level: number, column: number, row: number): string {
    return `${level}_${column}_${row}`;
  },

  getContentId({ level, column, row }: QuadId): string {
    return QuadId.getTileContentId(level, column, row);
  },

  /** Returns the tile that a content id names. */
  fromContentId(contentId: string): QuadId {
    const [level, column, row] = contentId.split("_").map(Number);
    return { level, column, row };
  },
};
