import { createMapLayerFormat, type ImageryMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { GoogleMapsImageryProvider } from "./GoogleMapsImageryProvider.ts";
import { googleMapsFormatId } from "./GoogleMapsLogoDecorator.ts";
import type { GoogleMapsSessionManager } from "./GoogleMapsSession.ts";

export interface GoogleMapsOptions {
  /** Opens the sessions of all layers, in place of a key that each layer has. */
  readonly sessionManager?: GoogleMapsSessionManager;
}

/** Creates the format. Without a key or a session manager another map stands in for a base layer. */
export function createGoogleMapsMapLayerFormat({ sessionManager }: GoogleMapsOptions = {}): ImageryMapLayerFormat {
  return createMapLayerFormat({
    formatId: googleMapsFormatId,
    createImageryProvider: (settings) =>
      sessionManager || settings.accessKey?.value ? new GoogleMapsImageryProvider(settings, sessionManager) : undefined,
  });
}
