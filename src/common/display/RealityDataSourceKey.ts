import { compareStrings } from "#core/collections/compare.ts";

/** Who serves reality data. The texts are stored in display styles. */
export const RealityDataProvider = {
  /** An asset that `id` doesn't name openly, such as the buildings of the whole earth. */
  OrreryIonAsset: "OrreryIonAsset",
  /** `id` is the address of a tileset. */
  TilesetUrl: "TilesetUrl",
  Pellora: "Pellora",
  TarsiBlob: "TarsiBlob",
} as const;
export type RealityDataProvider = (typeof RealityDataProvider)[keyof typeof RealityDataProvider];

export const RealityDataFormat = {
  /** 3D Tiles. */
  ThreeDTile: "ThreeDTile",
  /** A point cloud. */
  TPC: "TPC",
} as const;
export type RealityDataFormat = (typeof RealityDataFormat)[keyof typeof RealityDataFormat];

/** The types of reality data that can be shown, as their services name them. */
export const DefaultSupportedTypes = {
  RealityMesh3dTiles: "RealityMesh3DTiles",
  TPC: "TPC",
  Terrain3dTiles: "Terrain3DTiles",
  TMR: "TMR",
  Orrery3dTiles: "Orrery3DTiles",
} as const;
export type DefaultSupportedTypes = (typeof DefaultSupportedTypes)[keyof typeof DefaultSupportedTypes];

/** Names reality data. */
export interface RealityDataSourceKey {
  readonly provider: RealityDataProvider;
  readonly format: RealityDataFormat;
  /** What the provider knows the data by. */
  readonly id: string;
  /** The project that has the data. */
  readonly daxelId?: string;
}

export const RealityDataSourceKey = {
  /** One text for the key, which serves as an id. */
  convertToString: ({ provider, format, id, daxelId }: RealityDataSourceKey): string =>
    `${provider}:${format}:${id}:${daxelId ?? "none"}`,

  /** Whether both name the same data, regardless of the project. There is only one `OrreryIonAsset`. */
  isEqual(a: RealityDataSourceKey, b: RealityDataSourceKey): boolean {
    const { OrreryIonAsset } = RealityDataProvider;
    if (a.provider === OrreryIonAsset && b.provider === OrreryIonAsset) return true;
    return a.provider === b.provider && a.format === b.format && a.id === b.id;
  },
} as const;

/** Orders keys; 0 for those that name the same data. */
export function compareSourceKeys(a: RealityDataSourceKey, b: RealityDataSourceKey): number {
  if (RealityDataSourceKey.isEqual(a, b)) return 0;
  return compareStrings(a.provider, b.provider) || compareStrings(a.format, b.format) || compareStrings(a.id, b.id);
}
