import { type EdgeOptions, edgeOptionsFromTreeId } from "./EdgeOptions.ts";

/** Bits of the flag word in a tree id. */
export const TreeFlags = {
  None: 0,
  UseProjectExtents: 1,
  ExpandProjectExtents: 2,
  OptimizeBRepProcessing: 4,
  UseLargerTiles: 8,
  DisablePolyfaceDecimation: 16,
} as const;

/** Bits of the flag word in a content id. */
export const ContentFlags = {
  None: 0,
  AllowInstancing: 1,
  ImprovedElision: 2,
  IgnoreAreaPatterns: 4,
  ExternalTextures: 8,
} as const;

/** The newest version of tile content that this code reads and writes. */
export const CurrentVxtlVersion = { Major: 5, Minor: 0 } as const;

/** How the tiles of a model are made. */
export interface TileOptions {
  readonly maximumMajorTileFormatVersion: number;
  /** Whether bodies that are repeated in a tile may come as one body with many places. */
  readonly enableInstancing: boolean;
  readonly enableImprovedElision: boolean;
  readonly ignoreAreaPatterns: boolean;
  readonly enableExternalTextures: boolean;
  readonly useProjectExtents: boolean;
  readonly expandProjectExtents: boolean;
  readonly optimizeBRepProcessing: boolean;
  readonly useLargerTiles: boolean;
  readonly disablePolyfaceDecimation: boolean;
  readonly disableMagnification: boolean;
  readonly alwaysSubdivideIncompleteTiles: boolean;
  /** False for no edges. */
  readonly edgeOptions: EdgeOptions | false;
}

export const defaultTileOptions: TileOptions = {
  maximumMajorTileFormatVersion: CurrentVxtlVersion.Major,
  enableInstancing: true,
  enableImprovedElision: false,
  ignoreAreaPatterns: false,
  enableExternalTextures: false,
  useProjectExtents: false,
  expandProjectExtents: false,
  optimizeBRepProcessing: false,
  useLargerTiles: false,
  disablePolyfaceDecimation: false,
  disableMagnification: false,
  alwaysSubdivideIncompleteTiles: false,
  edgeOptions: { type: "compact", smooth: false },
};

export const TileOptions = {
  /** The options that the ids of a tree and of one of its tiles mean. Throws for malformed ids. */
  fromTreeIdAndContentId(treeId: string, contentId: string): TileOptions {
    const { version, flags } = treeFlagsAndFormatVersionFromId(treeId);
    const contentFlags = contentFlagsFromId(contentId);
    return {
      maximumMajorTileFormatVersion: version,
      enableInstancing: (contentFlags & ContentFlags.AllowInstancing) !== 0,
      enableImprovedElision: (contentFlags & ContentFlags.ImprovedElision) !== 0,
      ignoreAreaPatterns: (contentFlags & ContentFlags.IgnoreAreaPatterns) !== 0,
      enableExternalTextures: (contentFlags & ContentFlags.ExternalTextures) !== 0,
      useProjectExtents: (flags & TreeFlags.UseProjectExtents) !== 0,
      expandProjectExtents: (flags & TreeFlags.ExpandProjectExtents) !== 0,
      optimizeBRepProcessing: (flags & TreeFlags.OptimizeBRepProcessing) !== 0,
      useLargerTiles: (flags & TreeFlags.UseLargerTiles) !== 0,
      disablePolyfaceDecimation: (flags & TreeFlags.DisablePolyfaceDecimation) !== 0,
      disableMagnification: false,
      alwaysSubdivideIncompleteTiles: false,
      edgeOptions: edgeOptionsFromTreeId(treeId),
    };
  },
};

/** The flag word of the trees that these options ask for. */
export function computeTreeFlags(options: TileOptions): number {
  return (
    (options.useProjectExtents ? TreeFlags.UseProjectExtents : 0) |
    (options.expandProjectExtents ? TreeFlags.ExpandProjectExtents : 0) |
    (options.optimizeBRepProcessing ? TreeFlags.OptimizeBRepProcessing : 0) |
    (options.useLargerTiles ? TreeFlags.UseLargerTiles : 0) |
    (options.disablePolyfaceDecimation ? TreeFlags.DisablePolyfaceDecimation : 0)
  );
}

/** Reads what stands before the first "-" of a tree id. Throws when it isn't a version and flags. */
export function treeFlagsAndFormatVersionFromId(treeId: string): { version: number; flags: number } {
  const pieces = treeId.split("-", 1)[0].split("_");
  const [version, flags] = pieces.map((piece) => Number.parseInt(piece, 16));
  if (pieces.length !== 2 || (Number.isNaN(version) && Number.isNaN(flags))) throw new Error("Invalid tree Id");
  return { version: version || 0, flags: flags || 0 };
}

/** The flag word of a content id. Throws for ids of tiles before major version 4, which begin with "_". */
export function contentFlagsFromId(contentId: string): number {
  const end = contentId.indexOf("-", 1);
  const flags = contentId.startsWith("-") && end > 0 ? Number.parseInt(contentId.slice(1, end), 16) : Number.NaN;
  if (Number.isNaN(flags)) throw new Error("Invalid content Id");
  return flags;
}

/**
 * The major version of tiles to ask for.
 * @param formatVersion the newest that the backend can make: the major version in the upper 16 bits
 */
export function getMaximumMajorTileFormatVersion(maxMajorVersion: number, formatVersion?: number): number {
  const offered = formatVersion === undefined ? maxMajorVersion : Math.min(formatVersion >>> 16, maxMajorVersion);
  return Math.max(1, Math.floor(Math.min(Math.max(1, offered), CurrentVxtlVersion.Major)));
}
