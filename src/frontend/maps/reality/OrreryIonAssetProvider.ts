import { AppServices } from "#frontend/AppServices.ts";
import { HttpResponseError, request } from "#frontend/services/request.ts";
import { realityServices } from "./realityServices.ts";

const marker = "$OrreryIonAsset=";

/** An asset of the Orrery service, with the key that opens it. */
export interface OrreryAsset {
  readonly id: number;
  readonly key: string;
}

/** Where an asset is at the moment. */
export interface OrreryEndpoint {
  readonly url?: string;
  readonly token?: string;
}

/** Assets of the Orrery service stand in models as addresses with a marker. */
export const OrreryIonAssetProvider = {
  /** The buildings of the whole earth. */
  osmBuildingId: "OSMBuildings",

  isProviderUrl: (url: string): boolean => url.includes(marker),

  /** `undefined` for another address, and for one that is damaged. */
  parseOrreryUrl(url: string): OrreryAsset | undefined {
    const start = url.indexOf(marker);
    const parts = start < 0 ? [] : url.slice(start + marker.length).split(":");
    const id = Number.parseInt(parts[0], 10);
    return parts.length === 2 && !Number.isNaN(id) ? { id, key: parts[1] } : undefined;
  },
};

/** Returns the address by which models know an asset. The app's own key stays out of them: it is added when it is needed. */
export function getOrreryAssetUrl(assetId: number | string, key: string): string {
  return `${marker}${assetId}:${key === AppServices.tileAdmin.orreryIonKey ? "" : key}`;
}

/** Asks the service where an asset is. The answer is empty without a key, and when the service doesn't have it. */
export async function getOrreryAccessTokenAndEndpointUrl(assetId: number | string, key = ""): Promise<OrreryEndpoint> {
  const { orreryUrl } = realityServices;
  const ownKey = key || AppServices.tileAdmin.orreryIonKey;
  if (!orreryUrl || !ownKey) return {};
  const query = new URLSearchParams({ access_token: ownKey });
  const address = `${orreryUrl}/v1/assets/${encodeURIComponent(assetId)}/endpoint?${query}`;
  const answer = await request(address, "json").catch((error: unknown) => {
    if (error instanceof HttpResponseError) return {};
    throw error;
  });
  const { url, accessToken } = answer as { url?: unknown; accessToken?: unknown };
  if (typeof url !== "string") return {};
  return { url, ...(typeof accessToken === "string" && { token: accessToken }) };
}
