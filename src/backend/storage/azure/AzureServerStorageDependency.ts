/*
 * Makes a storage from a configuration when someone first resolves it. The provider's package is
 * loaded once, up front, because `register` and the container's factories are synchronous and
 * can't wait for an import. `registerInstance` of the base classes calls `register` with a child
 * container and then binds the child's storage under the instance's name.
 */
import type { DependencyConfig } from "#backend/storage/dependencies/Dependency.ts";
import type { DIContainer } from "#backend/storage/dependencies/DIContainer.ts";
import { ServerStorageDependency } from "#backend/storage/ServerStorage.ts";
import { Types } from "#backend/storage/Types.ts";
import { type AzureServerStorageConfig, createAzureServerStorage } from "./AzureServerStorage.ts";

type Config = DependencyConfig & AzureServerStorageConfig;

/**
 * Offers accounts of Azure Blob Storage by their names.
 *
 * ```ts
 * const dependency = await AzureServerStorageDependency.load();
 * dependency.registerInstance(container, { instanceName: "photos", accountName, accountKey, baseUrl });
 * const photos = container.resolve<ServerStorage>(Types.Server.serverStorage, "photos");
 * ```
 */
export class AzureServerStorageDependency extends ServerStorageDependency<Config> {
  private readonly provider: typeof import("@azure/storage-blob");

  /**
   * Private, so that instances come from `load` and have the package.
   */
  private constructor(provider: typeof import("@azure/storage-blob")) {
    super();
    this.provider = provider;
  }

  static async load(): Promise<AzureServerStorageDependency> {
    return new AzureServerStorageDependency(await import("@azure/storage-blob"));
  }

  register(container: DIContainer, config: Config): void {
    // The same key is used for each account. They don't overwrite each other because
    // `registerInstance` gives each its own child container.
    container.bind<AzureServerStorageConfig>(Types.AzureServer.config, () => config);
    container.bind(Types.Server.serverStorage, () =>
      createAzureServerStorage(this.provider, container.resolve(Types.AzureServer.config)),
    );
  }
}
