/*
 * Looks up addresses at the cloud's places service in two steps. A text and a rectangle give
 * suggestions, each with an id; that id then gives the location and, if known, the part of the
 * earth to show. Each request asks for the access token anew, so none is kept here. Rectangles
 * come in as radians and viewports go out as degrees.
 */
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { getCuratedContentUrl } from "./getCuratedContentUrl.ts";

/** An address as the cloud suggests it. */
export interface AddressData {
  readonly formattedAddress: string;
  readonly placeId: string;
}

/** What a map shows of a place, in degrees. */
export interface PlaceViewport {
  readonly south: number;
  readonly west: number;
  readonly north: number;
  readonly east: number;
}

export interface AddressPlace {
  readonly location: Cartographic;
  readonly viewport: PlaceViewport | undefined;
}

/**
 * Members are optional because the answer is parsed without a check; callers must test each one.
 */
interface Corner {
  readonly latitude?: number;
  readonly longitude?: number;
}

/** Finds addresses with the cloud's key: people need none. */
export class LumaroCuratedGoogleAddressProvider {
  /**
   * `fetchAddressLocation` reads this before it asks for a place.
   */
  readonly supportsAddressLocation: boolean = true;

  getPlacesBaseUrl(): string {
    return `${getCuratedContentUrl()}/places`;
  }

  /** Returns the value of an "Authorization" header. */
  getAuthRequestHeader(): Promise<string> {
    return VarnixApp.getAccessToken();
  }

  /** Returns addresses for a text, first those within the rectangle. */
  async getSuggestions(query: string, { low, high }: MapCartoRectangle): Promise<readonly AddressData[]> {
    const url = new URL(this.getPlacesBaseUrl());
    // The order of the sides must match the names on the left, since only the position links them.
    const [west, south, east, north] = [low.x, low.y, high.x, high.y].map((side) => side * Angle.degreesPerRadian);
    // The names of these variables become the names of the query parameters, so renaming one
    // changes the request.
    for (const [name, value] of Object.entries({ query, west, south, east, north }))
      url.searchParams.append(name, String(value));
    const response = await fetch(url, { headers: { Authorization: await this.getAuthRequestHeader() } });
    if (!response.ok) throw new Error(`Addresses can't be found: ${response.status} - ${response.statusText}`);
    // An answer without `places` means that nothing was found, not a failure.
    const { places = [] } = (await response.json()) as { places?: readonly AddressData[] };
    return places;
  }

  async getPlace({ placeId }: AddressData): Promise<AddressPlace> {
    // A slash at the end of the base is dropped to avoid a double one. The id is encoded to stay
    // one segment of the path: "a/b" becomes "a%2Fb".
    const url = `${this.getPlacesBaseUrl().replace(/\/$/, "")}/${encodeURIComponent(placeId)}`;
    const headers = {
      Authorization: await this.getAuthRequestHeader(),
      "X-Goog-FieldMask": "location,viewport",
    };
    const response = await fetch(url, { headers });
    // The status isn't looked at. A body that isn't JSON, such as an empty one with a 404, becomes
    // an empty object and ends in the error below.
    const { location, viewport } = (await response.json().catch(() => ({}))) as {
      location?: Corner;
      viewport?: { readonly low?: Corner; readonly high?: Corner };
    };
    const { latitude, longitude } = location ?? {};
    // Compared with `undefined` because 0 is a valid coordinate, on the equator or the prime
    // meridian.
    if (latitude === undefined || longitude === undefined) throw new Error("Invalid location data");
    return { location: Cartographic.fromDegrees({ latitude, longitude }), viewport: parsePlaceViewport(viewport) };
  }

  /**
   * Makes the same request as `getPlace` and drops the viewport.
   */
  async getLocation(data: AddressData): Promise<Cartographic> {
    return (await this.getPlace(data)).location;
  }
}

/** `undefined` unless both corners are there. */
export function parsePlaceViewport(
  viewport: { readonly low?: Corner; readonly high?: Corner } | undefined,
): PlaceViewport | undefined {
  const { low, high } = viewport ?? {};
  const [south, west, north, east] = [low?.latitude, low?.longitude, high?.latitude, high?.longitude];
  // Zero is valid here too, so the sides are not tested for being truthy.
  if (south === undefined || west === undefined || north === undefined || east === undefined) return undefined;
  return { south, west, north, east };
}
