import { AppServices } from "#frontend/AppServices.ts";
import type { MapRequestOptions } from "#frontend/maps/imagery/MapServerAccess.ts";

/** Tiles have some megabytes, and the documents of large tilesets some ten. */
const maxBytes = 2 ** 28;
/** Services may have to read from slow disks first. */
const timeoutMs = 60_000;

/** Fetches a file of reality data, once people have allowed its server. */
export function fetchRealityFile(
  url: URL,
  options?: Pick<MapRequestOptions, "method" | "headers" | "body">,
): Promise<Response> {
  return AppServices.mapLayerFormatRegistry.servers.fetch(url.href, { maxBytes, timeoutMs, ...options });
}
