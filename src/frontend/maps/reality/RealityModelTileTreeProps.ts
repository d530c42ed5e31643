import type { Transform } from "#geometry/matrices/Transform.ts";
import type { RealityDataSource } from "./RealityDataSource.ts";
import type { TilesetProps, TilesetTileProps } from "./tilesetSchema.ts";

/** What `IsTextured` says of surfaces whose pictures come from a map. */
const QXTextureType = { None: 0, Embedded: 1, Streaming: 2 } as const;

/** What the document of a tileset says of its tree. */
export class RealityModelTileTreeProps {
  readonly tilesetJson: TilesetTileProps;
  readonly dataSource: RealityDataSource;
  readonly location: Transform;
  /** Absent for data without a place on the earth. */
  readonly tilesetToEcef: Transform | undefined;
  readonly doDrapeBackgroundMap: boolean;
  readonly yAxisUp: boolean;
  readonly maximumScreenSpaceError: number | undefined;

  constructor(
    { asset, root }: TilesetProps,
    rootTile: TilesetTileProps,
    source: RealityDataSource,
    location: Transform,
    tilesetToEcef: Transform | undefined,
  ) {
    this.tilesetJson = rootTile;
    this.dataSource = source;
    this.location = location;
    this.tilesetToEcef = tilesetToEcef;
    this.doDrapeBackgroundMap = root.QXMasterHeader?.IsTextured === QXTextureType.Streaming;
    this.yAxisUp = (asset?.gltfUpAxis ?? "Y").toUpperCase() === "Y";
    const own = asset?.extras?.maximumScreenSpaceError;
    if (typeof own === "number") this.maximumScreenSpaceError = own;
    else if (source.usesGeometricError) this.maximumScreenSpaceError = source.maximumScreenSpaceError ?? 16;
  }

  get usesGeometricError(): boolean {
    return this.maximumScreenSpaceError !== undefined;
  }
}
