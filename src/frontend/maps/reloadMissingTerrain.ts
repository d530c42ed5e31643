import { AppServices } from "#frontend/AppServices.ts";
import { mapTreeSupplier } from "./tree/mapTreeSupplier.ts";

/** Asks again for terrain that couldn't be had. Call it when the key of its service is known, or the network is back. */
export function reloadMissingTerrain(): void {
  for (const viewport of AppServices.viewManager) {
    for (const owner of viewport.varnix.tiles.getTreeOwnersForSupplier(mapTreeSupplier))
      if (owner.id.terrain && owner.tileTree && !owner.tileTree.loader.terrain) owner.dispose();
    // The next frame loads the trees.
    viewport.invalidateScene();
  }
}
