import { ContentFlags, type TileOptions } from "./TileOptions.ts";

/** Where a tile lies in its tree, and how fine it is. */
export interface TilePosition {
  /** 0 for the root. */
  readonly depth: number;
  /** One bit for each level, the highest first: which half of the parent's range, for the first, second and third cut. */
  readonly i: number;
  readonly j: number;
  readonly k: number;
  /** A power of two; a tile of 2 is meant to be seen twice as large as one of 1. In ids, 1/4 is written "04". */
  readonly multiplier: number;
}

/** Makes the ids by which the tiles of one tree are asked for. All numbers in them are hexadecimal. */
export abstract class ContentIdProvider {
  readonly majorFormatVersion: number;
  protected readonly contentFlags: number;
  protected abstract readonly separator: string;
  protected abstract readonly prefix: string;

  protected constructor(majorFormatVersion: number, contentFlags: number) {
    this.majorFormatVersion = majorFormatVersion;
    this.contentFlags = contentFlags;
  }

  /** The provider for the version that the options ask for, or a lower `majorVersion`. */
  static create(allowInstancing: boolean, options: TileOptions, majorVersion?: number): ContentIdProvider {
    const version = majorVersion ?? options.maximumMajorTileFormatVersion;
    return version < 4
      ? new ContentIdV2Provider(version, allowInstancing, options)
      : new ContentIdV4Provider(allowInstancing, options, version);
  }

  get rootContentId(): string {
    return this.computeId(0, 0, 0, 0, 1);
  }

  computeId(depth: number, i: number, j: number, k: number, mult: number): string {
    const numbers = [depth, i, j, k].map((value) => value.toString(16));
    const multiplier = mult < 1 ? `0${(1 / mult).toString(16)}` : mult.toString(16);
    return this.prefix + [...numbers, multiplier].join(this.separator);
  }

  /** The id of the same tile with another multiplier. */
  idFromParentAndMultiplier(parentId: string, multiplier: number): string {
    const { depth, i, j, k } = this.parse(parentId);
    return this.computeId(depth, i, j, k, multiplier);
  }

  /** Throws for anything that isn't a content id. */
  parse(contentId: string): TilePosition {
    return parseContentId(contentId);
  }
}

/** For tiles of the major versions 2 and 3. */
export class ContentIdV2Provider extends ContentIdProvider {
  protected readonly separator = "_";
  protected readonly prefix: string;

  constructor(majorVersion: number, allowInstancing: boolean, options: TileOptions) {
    super(majorVersion, instancingFlag(allowInstancing, options));
    this.prefix = `_${majorVersion.toString(16)}_${this.contentFlags.toString(16)}_`;
  }
}

/** For tiles from major version 4 on: the tree's id says the version. */
export class ContentIdV4Provider extends ContentIdProvider {
  protected readonly separator = "-";
  protected readonly prefix: string;

  constructor(allowInstancing: boolean, options: TileOptions, majorVersion: number) {
    super(
      majorVersion,
      instancingFlag(allowInstancing, options) |
        (options.enableImprovedElision ? ContentFlags.ImprovedElision : 0) |
        (options.ignoreAreaPatterns ? ContentFlags.IgnoreAreaPatterns : 0) |
        (options.enableExternalTextures ? ContentFlags.ExternalTextures : 0),
    );
    this.prefix = `-${this.contentFlags.toString(16)}-`;
  }
}

function instancingFlag(allowInstancing: boolean, options: TileOptions): number {
  return allowInstancing && options.enableInstancing ? ContentFlags.AllowInstancing : ContentFlags.None;
}

const contentId = /^[-_](?:[\da-f]+[-_]){1,2}([\da-f]+)[-_]([\da-f]+)[-_]([\da-f]+)[-_]([\da-f]+)[-_]([\da-f]+)$/;

/** Reads an id of any version. Throws for what is none. */
export function parseContentId(id: string): TilePosition {
  const numbers = contentId.exec(id)?.slice(1);
  if (!numbers) throw new Error("Invalid content Id");
  const [depth, i, j, k, last] = numbers.map((digits) => Number.parseInt(digits, 16));
  return { depth, i, j, k, multiplier: numbers[4].startsWith("0") && last > 0 ? 1 / last : last };
}
