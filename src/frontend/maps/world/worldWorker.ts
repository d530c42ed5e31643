/*
 * Offers the drawing of world tiles as a worker operation, with each bitmap listed in `transfer`
 * to be handed over, not copied.
 */
import { registerWorker } from "#frontend/services/registerWorker.ts";
import { drawWorldTile, type WorldTile } from "./drawWorldTile.ts";

const operations = {
  async draw(tile: WorldTile): Promise<{ result: ImageBitmap; transfer: Transferable[] }> {
    const result = await drawWorldTile(tile);
    return { result, transfer: [result] };
  },
};
export type WorldWorkerOperations = typeof operations;

registerWorker(operations);
