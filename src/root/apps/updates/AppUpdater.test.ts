import { expect, test, vi } from "vitest";
import type { DaxelExtensionMarketplace } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { AppUpdater } from "./AppUpdater.ts";

test("a download that broke off begins anew with the next check", async () => {
  const downloadVersion = vi.fn().mockRejectedValue(new Error("The connection broke off"));
  const queryUpdateVersion = async () => ({
    appId: "notes",
    version: "1.1.0",
    archiveFile: { downloadUrl: "", checksum: { sha256: "" } },
  });
  const updater = new AppUpdater({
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
  for (const attempts of [1, 2]) {
    await updater.checkForUpdates();
    await updater.finishDownloadingUpdates();
    expect(downloadVersion).toHaveBeenCalledTimes(attempts);
  }
});
