/** Where the page finds the content of a tile that was made for it. */
export const TileContentSource = {
  /** The backend keeps it for a while: ask `retrieveTileContent`. */
  Backend: 0,
  /** It was uploaded to the cache that the host is configured with. */
  ExternalCache: 1,
} as const;
export type TileContentSource = (typeof TileContentSource)[keyof typeof TileContentSource];
