/*
 * Runs the site routes against services that are started once for all tests, mostly through
 * `SiteClient`, and with plain `fetch` where the answer itself matters. The set-up signs in and
 * adds a second project that the user may read but not change. The tests share these records: the
 * one about boundaries leaves the sample project without a boundary, so a test that needs the
 * original one has to come before it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { createSend } from "#clients/request/createSend.ts";
import { getSiteImageUrl, SiteClient } from "#clients/site/SiteClient.ts";
import type { BoundingBoxDto, CoordinateDto } from "#clients/site/siteRecords.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { addDaxel, sampleDaxelId } from "./addSampleData.ts";
import { Rights } from "./Rights.ts";
import { ServicesUnderTest } from "./testing/ServicesUnderTest.ts";

const otherId = "11111111-5a3e-4c2d-8a55-0d1d5ba0f001";
let services: ServicesUnderTest;
let site: SiteClient;
let token: string;

beforeAll(async () => {
  services = await ServicesUnderTest.start();
  token = await services.signIn();
  const addresses = getLocalServiceAddresses(services.origin);
  site = new SiteClient(createSend({ addresses, getAccessToken: async () => token }));
  addDaxel(services.db, { id: otherId, displayName: "Road", subClass: "Project" });
  // Without `daxels_modify`, so that saving to this project fails for want of the right and not
  // because the project is unknown.
  new Rights(services.db).grant("local-user", otherId, ["daxels_read"]);
});
afterAll(() => services[Symbol.dispose]());

test("the sample project has a site with pins, photos and geographic data", async () => {
  const layers = await site.getLayers(sampleDaxelId);
  // Layers without a picture drop out here.
  const images = layers.flatMap(({ image }) => image ?? []);
  for (const { layerId, type } of layers) {
    if (type !== "symbol") continue;
    const pins = await site.getPins(sampleDaxelId, layerId);
    expect(pins.length, layerId).toBeGreaterThan(0);
    // The defaults and `flat` bring an icon that is missing, single or one of several into the
    // same list.
    images.push(
      ...pins.flatMap(({ upperLeftIconId = [], upperRightIconId = [] }) => [upperLeftIconId, upperRightIconId].flat()),
    );
  }
  const photos = await site.getPhotos(sampleDaxelId);
  images.push(...photos.flatMap(({ thumbnailId, imageId }) => [thumbnailId, imageId]));
  const { mapService } = getLocalServiceAddresses(services.origin);
  // Icons may be used by several pins; the set asks for each picture once.
  for (const id of new Set(images)) {
    // Sends no token on purpose: the pictures have to load without one.
    const response = await fetch(getSiteImageUrl(mapService, id));
    // The id is compared with itself only so that a failure shows which picture it was.
    expect([id, response.status, (await response.text()).slice(0, 4)]).toEqual([id, 200, "<svg"]);
  }
  expect((await site.getGisLayers(sampleDaxelId)).map(({ type }) => type)).toEqual(["geojson"]);
  expect((await site.getGisLayerData(sampleDaxelId))?.features.length).toBeGreaterThan(0);
});

test("a boundary is saved, read and deleted by those who may change the project", async () => {
  const before = await site.getProjectBoundary(sampleDaxelId);
  // The two points lie on either side of the 180th meridian. Each is checked on its own, so they
  // are accepted and come back unchanged.
  const coordinates = [
    { longitude: 179, latitude: 1 },
    { longitude: -179, latitude: 2 },
  ];
  await site.setProjectBoundary(sampleDaxelId, { coordinates });
  // 6 is the number of points in the boundary that the sample brings along, read before it was
  // replaced.
  expect([before?.coordinates.length, await site.getProjectBoundary(sampleDaxelId)]).toEqual([6, { coordinates }]);
  await site.deleteProjectBoundary(sampleDaxelId);
  expect(await site.getProjectBoundary(sampleDaxelId)).toBeUndefined();

  // The coordinates must be good here: the body is read before the right is checked, so bad ones
  // would give 422 instead of 403.
  await expect(site.setProjectBoundary(otherId, { coordinates })).rejects.toMatchObject({ status: 403 });
  const outside = { coordinates: [{ longitude: 181, latitude: 0 }] };
  await expect(site.setProjectBoundary(sampleDaxelId, outside)).rejects.toMatchObject({ status: 422 });
  // Still deleted: the refused boundary never got as far as the store.
  expect(await site.getProjectBoundary(sampleDaxelId)).toBeUndefined();
});

test("finds places by name, and names by place", async () => {
  const [zurich] = await site.searchPlaces("zuri");
  expect([zurich.name, zurich.country]).toEqual(["Zürich", "CH"]);
  expect(await site.getAddress(zurich.location)).toBe("Zürich");
  for (const text of ["Munich", "münch", "munch", "ミュンヘン", "뮌헨", "慕尼黑"])
    expect((await site.searchPlaces(text))[0], text).toMatchObject({ name: "Munich", region: "Bavaria" });
  // Unicode doesn't split "Ł" into a letter and an accent as it does "ó", so removing accents
  // alone wouldn't find this town.
  expect((await site.searchPlaces("lodz"))[0].name).toBe("Łódź");
  // Ships have no address.
  expect(await site.getAddress({ longitude: -30, latitude: 45 })).toBe("");
  // Only 0.05 degrees from the edge of the map: a search that stops at -180 would miss the places
  // just beyond it, whose longitudes are near 180.
  expect(await site.getAddress({ longitude: -179.95, latitude: 63.06 })).not.toBe("");
});

test("draws a place with the towns around it, and a pin", async () => {
  const draw = async (zoom: number, pinScale: number) => {
    const options = { width: 1200, height: 400, zoom, pinScale };
    return (await site.getLocationSnapshot({ longitude: 11.58, latitude: 48.14 }, options)).text();
  };
  const near = await draw(11, 1);
  expect(near).toContain(">Munich<");
  // The colour of the pin, which nothing else in the picture has.
  expect(near).toContain("#c2410c");
  expect(near.length).toBeLessThan(10_000);
  const far = await draw(3, 0);
  expect(far).not.toContain("#c2410c");
  // From zoom 9 on no outlines are drawn, so the picture at 11 holds just names and the pin, while
  // the one at 3 holds the land of the world.
  expect(far.length).toBeGreaterThan(near.length);
});

test("suggests addresses on the map first, and says where they are", async () => {
  const ask = async <T>(path: string) => {
    const url = `${services.origin}/curated-content/google/places${path}`;
    // The token goes into the header as it is, so `signIn` has to return it with "Bearer " in
    // front.
    return (await (await fetch(url, { headers: { authorization: token } })).json()) as T;
  };
  type Addresses = { places: { formattedAddress: string; placeId: string }[] };
  // The same query twice: over the whole earth the French city must win, within one degree of
  // Texas the small town.
  const { places: everywhere } = await ask<Addresses>("?query=paris&west=-180&south=-90&east=180&north=90");
  const { places } = await ask<Addresses>("?query=paris&west=-96&south=33&east=-95&north=34");
  expect(places[0].formattedAddress).toBe("Paris, Texas, United States");
  expect(everywhere[0].formattedAddress).toMatch(/France$/);
  type Place = { location: CoordinateDto; viewport: BoundingBoxDto };
  const { location, viewport } = await ask<Place>(`/${places[0].placeId}`);
  // One digit means less than 0.05 degrees off.
  expect(location.latitude).toBeCloseTo(33.66, 1);
  expect(viewport.low.longitude).toBeLessThan(location.longitude);
});
