import { RealityDataProvider, type RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import type { RealityDataSource } from "./RealityDataSource.ts";
import { RealityDataSourcePelloraImpl } from "./RealityDataSourcePelloraImpl.ts";
import {
  RealityDataSourceOrreryIonAssetImpl,
  RealityDataSourceTilesetUrlImpl,
} from "./RealityDataSourceTilesetUrlImpl.ts";

/** Knows a kind of reality data. */
export interface RealityDataSourceProvider {
  /** Resolves to `undefined` when there are no such data. */
  createRealityDataSource(
    key: RealityDataSourceKey,
    daxelId: string | undefined,
  ): Promise<RealityDataSource | undefined>;
  /** Whether what is drawn in addition to the data stays the same while the view moves. */
  readonly useCachedDecorations?: boolean;
}

/** The kinds of reality data that an app can show, by the names that keys have for them. */
export class RealityDataSourceProviderRegistry {
  private readonly providers = new Map<string, RealityDataSourceProvider>();

  constructor() {
    const { OrreryIonAsset, TilesetUrl, Pellora, TarsiBlob } = RealityDataProvider;
    this.register(OrreryIonAsset, { createRealityDataSource: RealityDataSourceOrreryIonAssetImpl.createFromKey });
    this.register(TilesetUrl, { createRealityDataSource: RealityDataSourceTilesetUrlImpl.createFromKey });
    this.register(Pellora, { createRealityDataSource: RealityDataSourcePelloraImpl.createFromKey });
    this.register(TarsiBlob, { createRealityDataSource: RealityDataSourceTilesetUrlImpl.createFromKey });
  }

  /** Replaces an earlier one of the name. */
  register(name: string, provider: RealityDataSourceProvider): void {
    this.providers.set(name, provider);
  }

  find(name: string): RealityDataSourceProvider | undefined {
    return this.providers.get(name);
  }
}
