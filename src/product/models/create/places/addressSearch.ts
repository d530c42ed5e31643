/*
 * Turns what people type into suggestions, and a chosen suggestion into a place in degrees. Both
 * steps use one shared provider. The search is steered by a rectangle in radians that encloses
 * what the selected view shows, or the whole earth when that can't be told.
 */
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import {
  type AddressData,
  LumaroCuratedGoogleAddressProvider,
  type PlaceViewport,
} from "./LumaroCuratedGoogleAddressProvider.ts";

export interface AddressSuggestion {
  readonly label: string;
  readonly data: AddressData;
}

/** In degrees. */
export interface AddressLocation {
  readonly latitude: number;
  readonly longitude: number;
  readonly label: string;
  readonly viewport: PlaceViewport | undefined;
}

/**
 * Made on first use and then kept for as long as the module lives.
 */
let provider: LumaroCuratedGoogleAddressProvider | undefined;

export function getAddressProvider(): LumaroCuratedGoogleAddressProvider {
  provider ??= new LumaroCuratedGoogleAddressProvider();
  return provider;
}

/** Returns addresses for a text. Those in the rectangle come first: what the selected view shows, unless given. */
export async function fetchAddressSuggestions(
  query: string,
  rectangle = getSearchViewRect(VarnixApp.viewManager.selectedView),
): Promise<readonly AddressSuggestion[]> {
  const found = await getAddressProvider().getSuggestions(query, rectangle);
  // The data stays with the label because `fetchAddressLocation` needs its place id later.
  return found.map((data) => ({ label: data.formattedAddress, data }));
}

export async function fetchAddressLocation({ label, data }: AddressSuggestion): Promise<AddressLocation> {
  const addresses = getAddressProvider();
  if (!addresses.supportsAddressLocation) throw new Error("Address provider does not support location lookup");
  const { location, viewport } = await addresses.getPlace(data);
  const degrees = Angle.degreesPerRadian;
  // Only the location is converted from radians; the viewport is in degrees already.
  return { latitude: location.latitude * degrees, longitude: location.longitude * degrees, label, viewport };
}

/** Returns what a view shows of the earth; all of it for one without a place there. */
export function getSearchViewRect(viewport: Viewport | undefined): MapCartoRectangle {
  if (!viewport) return MapCartoRectangle.createMaximum();
  try {
    // All corners: models and views may be turned against north.
    const { points } = viewport.getFrustum();
    // Goes by way of earth-centred coordinates, so the position and the turn of the model on the
    // globe count.
    const places = points.map((corner) => viewport.varnix.spatialToCartographicFromEcef(corner));
    const longitudes = places.map(({ longitude }) => longitude);
    const latitudes = places.map(({ latitude }) => latitude);
    // The smallest and largest values give a rectangle along north that encloses the turned
    // corners. It can therefore be larger than the view itself.
    return MapCartoRectangle.fromRadians(
      Math.min(...longitudes),
      Math.min(...latitudes),
      Math.max(...longitudes),
      Math.max(...latitudes),
    );
  } catch {
    // A view that can't be placed on the earth still allows a search, just without a preference
    // for nearby addresses.
    return MapCartoRectangle.createMaximum();
  }
}
