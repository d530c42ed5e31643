import { afterAll, expect, test } from "vitest";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { MapServer } from "#testing/MapServer.ts";
import { ArcGisAccessClient } from "./ArcGisAccessClient.ts";

afterAll(() => AppServices.clear());

test("a token goes to no server that only says that it belongs to the one of the token", async () => {
  using company = await MapServer.start();
  const tokenServicesUrl = `${company.origin}/maps/arcgis/sharing/rest/generateToken`;
  using other = await MapServer.start((_request, response) => {
    response.end(JSON.stringify({ authInfo: { isTokenBasedSecurity: true, tokenServicesUrl } }));
  });
  const mapLayerFormatRegistry = new MapLayerFormatRegistry();
  AppServices.set({ mapLayerFormatRegistry });
  mapLayerFormatRegistry.servers.openSignInPage = async (page) => {
    const url = new URL(page);
    url.searchParams.set("redirect_uri", "http://127.0.0.1:1/signin-callback");
    return (await fetch(url, { redirect: "manual" })).headers.get("location") ?? "";
  };
  const client = new ArcGisAccessClient({ enterpriseClientIds: [{ serviceBaseUrl: "", clientId: "lumaro" }] });
  const [own, foreign] = [company, other].map(
    ({ origin }) => new URL(`${origin}/maps/arcgis/rest/services/Secured/World/MapServer`),
  );
  expect(await client.signIn(own)).toBe(true);
  expect(await client.getAccessToken({ mapLayerUrl: own })).toBeDefined();
  expect(await client.getAccessToken({ mapLayerUrl: foreign })).toBeUndefined();
  // People may want to use their account there too.
  expect(await client.signIn(foreign)).toBe(true);
  expect(await client.getAccessToken({ mapLayerUrl: foreign })).toBeDefined();
});
