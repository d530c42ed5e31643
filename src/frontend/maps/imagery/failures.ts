import { HttpResponseError } from "#frontend/services/request.ts";
import type { Credentials } from "./basicAuthorization.ts";
import { type MapLayerImageryProvider, MapLayerImageryProviderStatus } from "./MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "./MapLayerSource.ts";
import { MapLayerUntrustedOriginError } from "./requestDocument.ts";

/** Marks a provider as failed, so that people see why its server can't be read. Throws what isn't about credentials. */
export function reportFailure(provider: MapLayerImageryProvider, error: unknown): void {
  if (error instanceof MapLayerUntrustedOriginError) provider.reportBlockedOrigin(error.url);
  else if (error instanceof HttpResponseError && error.status === 401)
    provider.setStatus(MapLayerImageryProviderStatus.RequireAuth);
  else throw error;
}

/** Returns what a failure says of a service that people want as a layer. */
export function getFailureStatus(error: unknown, { user }: Credentials): MapLayerSourceStatus {
  if (error instanceof MapLayerUntrustedOriginError) return MapLayerSourceStatus.UntrustedOrigin;
  if (!(error instanceof HttpResponseError)) return MapLayerSourceStatus.InvalidUrl;
  if (error.status !== 401) return MapLayerSourceStatus.InvalidUrl;
  return user ? MapLayerSourceStatus.InvalidCredentials : MapLayerSourceStatus.RequireAuth;
}
