/** How reading the content of a tile ended. */
export const TileReadStatus = {
  Success: 0,
  InvalidTileData: 1,
  /** The content was written by newer code than this. */
  NewMajorVersion: 2,
  InvalidHeader: 3,
  InvalidFeatureTable: 4,
  InvalidBatchTable: 5,
  InvalidScene: 6,
  Canceled: 7,
} as const;
export type TileReadStatus = (typeof TileReadStatus)[keyof typeof TileReadStatus];

/** Thrown when content can't be read. */
export class TileReadError extends Error {
  readonly status: TileReadStatus;

  constructor(status: TileReadStatus, message = "The content of a tile can't be read") {
    super(message);
    this.status = status;
  }
}
