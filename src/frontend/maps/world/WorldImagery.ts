/*
 * Passes requests for pictures on to a single worker, which is shared by all layers that use this
 * source and is started only when the first tile is wanted.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { createWorkerProxy, type WorkerProxy } from "#frontend/services/createWorkerProxy.ts";
import { makeLogoCard } from "#frontend/services/pageElements.ts";
import type { WorldWorkerOperations } from "./worldWorker.ts";

let worker: WorkerProxy<WorldWorkerOperations> | undefined;

function startWorker(): WorkerProxy<WorldWorkerOperations> {
  const script = new Worker(new URL("./worldWorker.ts", import.meta.url), { type: "module", name: "world-map" });
  return createWorkerProxy<WorldWorkerOperations>(script);
}

/** The map "World", which needs neither a service nor a connection. A worker draws its pictures. */
export const worldImagery: ImagerySource = {
  tileSize: 256,
  minimumZoomLevel: 0,
  maximumZoomLevel: 21,
  loadTile(row, column, level) {
    // A terminated worker is replaced at the next request. Nothing is awaited between the check
    // and the assignment, so tiles asked for together can't start two workers.
    if (!worker || worker.isTerminated) worker = startWorker();
    return worker.draw({ level, column, row, size: 256 });
  },
  async addAttributions(cards) {
    // Texts are looked up at each call, not while the module loads, when `AppServices` may not be
    // set yet.
    const translate = (key: string) => AppServices.localization.getLocalizedString(`VarnixJs:BackgroundMap.${key}`);
    cards.append(makeLogoCard({ heading: translate("World"), notice: translate("WorldAttribution") }));
  },
};
