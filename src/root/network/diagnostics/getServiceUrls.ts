import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";

/** What runs on this computer needs no network. */
const localHosts: ReadonlySet<string> = new Set(["127.0.0.1", "localhost", "[::1]"]);

/** The addresses of the cloud services, by their names. */
export function getServiceUrls(services: ServiceAddresses | undefined): Record<string, string> {
  const urls = Object.entries(services ?? {}).filter((entry): entry is [string, string] => {
    const url = URL.parse(String(entry[1]));
    return url !== null && !localHosts.has(url.hostname);
  });
  return Object.fromEntries(urls);
}
