import { beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";
import { MapServer } from "#testing/MapServer.ts";

beforeAll(() => HostUnderTest.build());

test("what a model has on other servers is loaded once people have agreed to it", async () => {
  using scans = await MapServer.start();
  using maps = await MapServer.start();
  using unwanted = await MapServer.start();
  using folder = new HostFolder();
  using host = await HostUnderTest.start({ folder });
  await host.openSample();
  const view = "_exposedForE2eTest.VarnixApp.viewManager.selectedView";
  await vi.waitUntil(() => host.page.evaluate(`Boolean(${view})`), { timeout: 60_000 });
  await host.page.evaluate(`(async () => {
    const { displayStyle, viewFlags } = ${view};
    const { Environment, ImageMapLayerSettings } = await import("@lumaro/frontend");
    displayStyle.attachRealityModel({ tilesetUrl: "${scans.origin}/maps/tileset/tileset.json", name: "Annex" });
    const settings = new ImageMapLayerSettings({ formatId: "TileURL", url: "${maps.origin}/maps/tiles/{level}/{column}/{row}.png", name: "Tiles" });
    displayStyle.attachMapLayer({ settings, mapLayerIndex: { index: -1, isOverlay: false } });
    displayStyle.environment = Environment.fromJSON({ sky: { display: true, image: { type: 1, texture: "${maps.origin}/maps/tiles/0/0/0.png" } } });
    ${view}.viewFlags = viewFlags.with("backgroundMap", true);
  })()`);
  const hosts = [scans, maps].map(({ origin }) => new URL(origin).host);
  const question = host.page.answerQuestion("Load");
  expect([...scans.requests, ...maps.requests]).toEqual([]);
  for (const name of hosts) expect(await question).toContain(name);
  const hasLoaded = (server: MapServer, path: string) => server.requests.some(({ url }) => url.startsWith(path));
  await vi.waitUntil(() => hasLoaded(scans, "/maps/tileset/houses"), { timeout: 60_000 });
  await vi.waitUntil(() => hasLoaded(maps, "/maps/tiles/"), { timeout: 60_000 });

  // What a script in the page may try by itself.
  const tile = `${unwanted.origin}/maps/tiles/0/0/0.png`;
  const path = host.callRoot("allowMapServers", [unwanted.origin]);
  await host.page.answerQuestion("No");
  expect(await path).toBeUndefined();
  const status = `fetch("/map-server?url=" + encodeURIComponent("${tile}")).then(({ status }) => status)`;
  expect(await host.page.evaluate(status)).toBe(403);
  expect(unwanted.requests).toEqual([]);
  const script = await host.page.evaluate(`(() => {
    const element = document.createElement("script");
    element.src = "/map-server?url=" + encodeURIComponent("${maps.origin}/maps/tiles/0/0/0.png");
    return new Promise((resolve) => {
      element.onload = () => resolve("loaded");
      element.onerror = () => resolve("refused");
      document.head.append(element);
    });
  })()`);
  expect(script).toBe("refused");
  await host.page.closeWindow();
  await host.exited;
});
