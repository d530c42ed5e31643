/*
 * Connects the page's access to map servers with the root process: it enters the origins of the
 * host's own services, then sets the calls for opening routes and sign-in pages.
 */
import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { rememberMapServers } from "#features/maps/access/rememberMapServers.ts";
import { getHttpOrigin } from "#frontend/maps/imagery/httpOrigin.ts";
import type { MapServerAccess } from "#frontend/maps/imagery/MapServerAccess.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";

/** Lets the root ask people about the servers that models name, and fetch what the page can't. */
export function startMapServerAccess(servers: MapServerAccess, services: ServiceAddresses | undefined): void {
  const { allowMapServers, signInAtMapServer } = LumaroIpcApp.callRoot;
  for (const address of Object.values(services ?? {})) {
    const origin = typeof address === "string" ? getHttpOrigin(address) : undefined;
    if (origin) servers.ownOrigins.add(origin);
  }
  servers.openRoute = (origin) => allowMapServers([origin]);
  servers.openSignInPage = signInAtMapServer;
  // Only undefined from the root counts as a no; any other answer, even an empty one, becomes
  // true.
  rememberMapServers(servers, async (origins) => (await allowMapServers(origins)) !== undefined);
}
