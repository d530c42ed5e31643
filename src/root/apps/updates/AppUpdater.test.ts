import { expect, test, vi } from "vitest";
import type { DaxelExtensionMarketplace } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { AppUpdater } from "./AppUpdater.ts";

/** An updater of one app, whose newest version is what `getVersion` returns. */
function createUpdater(
  downloadVersion: DaxelExtensionMarketplace["downloadVersion"],
  getVersion = () => "1.1.0",
): AppUpdater {
  const queryUpdateVersion = async () => ({
    appId: "notes",
    version: getVersion(),
    archiveFile: { downloadUrl: "", checksum: { sha256: "" } },
  });
  return new AppUpdater({
    marketplace: {
      queryUpdateVersion,
      downloadVersion,
    } as Partial<DaxelExtensionMarketplace> as DaxelExtensionMarketplace,
    getAccessToken: async () => "Bearer abc",
    getAppIds: () => ["notes"],
    onDownloading: () => {},
    onUpdated: () => {},
    onAppDowngrade: () => {},
  });
}

test("a download that broke off begins anew with the next check", async () => {
  const downloadVersion = vi.fn().mockRejectedValue(new Error("The connection broke off"));
  const updater = createUpdater(downloadVersion);
  for (const attempts of [1, 2]) {
    await updater.checkForUpdates();
    await updater.finishDownloadingUpdates();
    expect(downloadVersion).toHaveBeenCalledTimes(attempts);
  }
});

test("a version that is on its way isn't downloaded again, but a newer one is", async () => {
  const downloadVersion = vi.fn(() => new Promise<string>(() => {}));
  let version = "1.1.0";
  const updater = createUpdater(downloadVersion, () => version);
  await updater.checkForUpdates();
  await updater.checkForUpdates();
  expect(downloadVersion).toHaveBeenCalledTimes(1);
  version = "1.2.0";
  await updater.checkForUpdates();
  expect(downloadVersion).toHaveBeenCalledTimes(2);
});
