import { BatchType } from "#common/render/BatchType.ts";
import type { ByteStream } from "#core/bytes/ByteStream.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { TileOptions } from "./TileOptions.ts";
import { TileReadError, TileReadStatus } from "./TileReadStatus.ts";
import { VxtlHeader } from "./VxtlHeader.ts";

/** What the header of a tile's content says of the tile. */
export interface TileContentDescription {
  /** Around what the tile shows; null when it shows nothing. */
  readonly contentRange: Range3d;
  readonly isLeaf: boolean;
  readonly sizeMultiplier?: number;
  /** Bit i + 2j + 4k is set when the child (i, j, k) is empty. */
  readonly emptySubRangeMask: number;
}

export interface TileMetadata extends TileContentDescription {
  readonly contentId: string;
  readonly range: Range3d;
}

export interface DecodeTileContentArgs {
  /** At the start of the content. */
  readonly stream: ByteStream;
  /** The tile's own, which the content's can only raise. */
  readonly sizeMultiplier?: number;
  readonly is2d: boolean;
  readonly options: TileOptions;
  readonly isVolumeClassifier: boolean;
}

/** Reads the header alone. Throws a `TileReadError` for anything that isn't the content of a model's tile. */
export function decodeTileContentDescription(args: DecodeTileContentArgs): TileContentDescription {
  const header = new VxtlHeader(args.stream);
  if (!header.isValid) throw new TileReadError(TileReadStatus.InvalidHeader);
  if (!header.isReadableVersion) throw new TileReadError(TileReadStatus.NewMajorVersion);
  const multiplier = Math.max(header.sizeMultiplier ?? 0, args.sizeMultiplier ?? 0);
  return {
    contentRange: header.contentRange,
    isLeaf: header.isLeaf,
    sizeMultiplier: header.sizeMultiplier === undefined || multiplier === 0 ? undefined : multiplier,
    emptySubRangeMask: header.emptySubRangeMask,
  };
}

/** Reads what the content of a tile says of the tile, without its graphics. */
export class TileMetadataReader {
  private readonly isVolumeClassifier: boolean;
  private readonly is2d: boolean;
  private readonly options: TileOptions;

  constructor(type: BatchType, is2d: boolean, options: TileOptions) {
    this.isVolumeClassifier = type === BatchType.VolumeClassifier;
    this.is2d = is2d;
    this.options = options;
  }

  /** Throws a `TileReadError` for anything that isn't the content of a model's tile. */
  read(
    stream: ByteStream,
    props: { readonly range: Range3dProps; readonly contentId: string; readonly sizeMultiplier?: number },
  ): TileMetadata {
    const { is2d, options, isVolumeClassifier } = this;
    const { sizeMultiplier, contentId } = props;
    return {
      ...decodeTileContentDescription({ stream, sizeMultiplier, is2d, options, isVolumeClassifier }),
      range: Range3d.fromJSON(props.range),
      contentId,
    };
  }
}
