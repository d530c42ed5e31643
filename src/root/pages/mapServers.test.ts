import { beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";
import { MapServer } from "#testing/MapServer.ts";

beforeAll(() => HostUnderTest.build());

test("the page shows maps of servers that only know plain pages of their own", async () => {
  using server = await MapServer.start();
  using folder = new HostFolder();
  using host = await HostUnderTest.start({ folder });
  const isReady = "globalThis._exposedForE2eTest?.VarnixApp?.initialized === true";
  await vi.waitUntil(() => host.page.evaluate(isReady).catch(() => false), { timeout: 60_000 });
  const load = (then: string) =>
    host.page.evaluate(`(async () => {
      const { servers } = _exposedForE2eTest.VarnixApp.mapLayerFormatRegistry;
      ${then}
    })()`);
  const tile = `${server.origin}/maps/tiles/0/0/0.png`;
  const size = await load(`
    servers.allow("${tile}");
    const picture = await createImageBitmap(await (await servers.fetch("${tile}")).blob());
    return picture.width;`);
  expect(size).toBe(256);
  // What would run if it were the page's own.
  const script = await load(`
    const element = document.createElement("script");
    element.src = "/map-server?url=" + encodeURIComponent("${tile}");
    return new Promise((resolve) => {
      element.onload = () => resolve("loaded");
      element.onerror = () => resolve("refused");
      document.head.append(element);
    });`);
  expect(script).toBe("refused");
  await host.page.closeWindow();
  await host.exited;
});
