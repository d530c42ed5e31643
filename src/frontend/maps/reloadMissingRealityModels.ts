import { AppServices } from "#frontend/AppServices.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import { tarsiTreeSupplier } from "./clouds/TarsiTreeSupplier.ts";
import { realityTreeSupplier } from "./reality/RealityTreeSupplier.ts";

/** Asks again for reality models that couldn't be had. Call it when somebody has signed in. */
export function reloadMissingRealityModels(): void {
  for (const viewport of AppServices.viewManager) {
    const { tiles } = viewport.varnix;
    const missing = [
      ...tiles.getTreeOwnersForSupplier(realityTreeSupplier),
      ...tiles.getTreeOwnersForSupplier(tarsiTreeSupplier),
    ].filter(({ loadStatus }) => loadStatus === TileTreeLoadStatus.NotFound);
    // The next use loads the tree.
    for (const owner of missing) owner.dispose();
    if (missing.length > 0) viewport.invalidateScene();
  }
}
