import type { ServiceAddresses } from "#common/host/ServiceAddresses.ts";

/** The addresses of the cloud services, by their names. */
export function getServiceUrls(services: ServiceAddresses | undefined): Record<string, string> {
  const urls = Object.entries(services ?? {}).filter((entry): entry is [string, string] =>
    URL.canParse(String(entry[1])),
  );
  return Object.fromEntries(urls);
}
