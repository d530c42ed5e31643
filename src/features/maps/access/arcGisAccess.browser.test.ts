import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { expectNotNull } from "#core/expectDefined.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { MapLayerImageryProviderStatus } from "#frontend/maps/imagery/MapLayerImageryProvider.ts";
import { registerImageryFormats } from "#frontend/maps/imagery/registerImageryFormats.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";
import { ArcGisAccessClient, type ArcGisAccessClientOptions } from "./ArcGisAccessClient.ts";

const url = `${mapServerOrigin}/maps/arcgis/rest/services/Secured/World/MapServer`;
let registry: MapLayerFormatRegistry;

beforeEach(() => {
  registry = new MapLayerFormatRegistry();
  registerImageryFormats(registry);
  const localization = new EmptyLocalization();
  const notifications = new NotificationManager(localization);
  AppServices.set({ mapLayerFormatRegistry: registry, localization, notifications });
});
afterAll(() => AppServices.clear());

async function openLayer(client: ArcGisAccessClient, userName?: string, password?: string) {
  registry.setAccessClient("ArcGIS", client);
  const settings = new ImageMapLayerSettings({ formatId: "ArcGIS", url });
  settings.setCredentials(userName, password);
  const provider = registry.createImageryProvider(settings);
  await provider?.initialize();
  return provider;
}

test("a secured service gets a token for the password, and a new one when that has run out", async () => {
  const client = new ArcGisAccessClient();
  const provider = await openLayer(client, "ann", "secret");
  expect(await provider?.loadTile(0, 0, 0)).toBeDefined();
  const getToken = client.getAccessToken.bind(client);
  let isStale = true;
  client.getAccessToken = async (params) => {
    const token = isStale ? { token: "stale" } : await getToken(params);
    isStale = false;
    return token;
  };
  expect(await provider?.loadTile(0, 0, 1)).toBeDefined();
  expect(isStale).toBe(false);
});

test("one with a wrong password wants another", async () => {
  const provider = await openLayer(new ArcGisAccessClient(), "ann", "wrong");
  expect(provider?.status).toBe(MapLayerImageryProviderStatus.RequireAuth);
});

/** Opens a page as the person's browser does, which comes back to an address that the host has chosen. */
async function openInBrowser(page: string): Promise<string> {
  const url = new URL(page);
  url.searchParams.set("redirect_uri", `${location.origin}/tsconfig.json`);
  const browser = expectNotNull(open(url), "No window");
  const hasReturned = () => {
    try {
      return browser.location.origin === location.origin;
    } catch {
      return false;
    }
  };
  await vi.waitUntil(hasReturned, { timeout: 60_000 });
  const { href } = browser.location;
  browser.close();
  return href;
}

test.each([
  ["a window", undefined],
  ["the browser", openInBrowser],
])("people sign in at the server's own page in %s", async (_, openSignInPage) => {
  registry.servers.openSignInPage = openSignInPage;
  const options: ArcGisAccessClientOptions = {
    enterpriseClientIds: [{ serviceBaseUrl: "", clientId: "lumaro" }],
    redirectUri: `${location.origin}/package.json`,
  };
  const client = new ArcGisAccessClient(options);
  expect(await client.getAccessToken({ mapLayerUrl: new URL(url) })).toBeUndefined();
  expect(await client.signIn(new URL(url))).toBe(true);
  expect(await (await openLayer(client))?.loadTile(0, 0, 0)).toBeDefined();
});

test("the last client id that fits counts, in whatever letter case", () => {
  const client = new ArcGisAccessClient({ enterpriseClientIds: [{ serviceBaseUrl: "", clientId: "default" }] });
  client.setEnterpriseClientId("https://Maps.test/a", "first");
  client.setEnterpriseClientId("https://maps.test/", "second");
  client.setEnterpriseClientId("https://maps.test/", "third");
  const ids = ["https://maps.test/a/b", "https://other.test/"].map((address) =>
    client.getMatchingEnterpriseClientId(address),
  );
  expect(ids).toEqual(["third", "default"]);
  const login = new URL(client.constructLoginUrl("https://maps.test/authorize", false));
  expect(login.searchParams.get("client_id")).toBe("third");
});
