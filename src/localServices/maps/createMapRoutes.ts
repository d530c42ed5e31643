import { setTimeout } from "node:timers/promises";
import type { Handler, PublicCall, Routes } from "#localServices/createRequestListener.ts";
import { createArcGisRoutes } from "./createArcGisRoutes.ts";
import { cloudRoutes } from "./createCloudRoutes.ts";
import { createOgcFeatureRoutes } from "./createOgcFeatureRoutes.ts";
import { createTerrainRoutes } from "./createTerrainRoutes.ts";
import { createTilesetRoutes } from "./createTilesetRoutes.ts";
import { createWmsRoutes } from "./createWmsRoutes.ts";
import { createWmtsRoutes } from "./createWmtsRoutes.ts";
import { tileRoutes } from "./tileRoutes.ts";

/**
 * Map services of a made-up place around the sample building, to work and to test with. All show the marks of
 * `madeUpPlace.ts` where they are. `?delay=` (milliseconds), `?status=` and `?redirect=` have any of them answer as bad
 * servers do.
 */
export function createMapRoutes(origin: string): Routes<PublicCall> {
  const routes = {
    // Before the terrain, which has the same address for other assets.
    ...createTilesetRoutes(origin),
    ...createTerrainRoutes(origin),
    ...tileRoutes,
    ...createWmsRoutes(origin),
    ...createWmtsRoutes(origin),
    ...createArcGisRoutes(origin),
    ...createOgcFeatureRoutes(origin),
    ...cloudRoutes,
  };
  return Object.fromEntries(Object.entries(routes).map(([path, handler]) => [path, misbehaveOnDemand(handler)]));
}

function misbehaveOnDemand(handler: Handler<PublicCall>): Handler<PublicCall> {
  return async (call) => {
    const { query, response } = call;
    const delay = query.getNumber("delay", 0, 0, 600_000);
    if (delay > 0) await setTimeout(delay, undefined, { ref: false });
    const location = query.get("redirect");
    if (location) return void response.writeHead(302, { location }).end();
    const status = query.getNumber("status", 0, 200, 599);
    if (status > 0) return void response.writeHead(status).end();
    return handler(call);
  };
}
