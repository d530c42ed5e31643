import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { BlobContainer } from "#backend/workspace/cloud/BlobContainerService.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { cloudHost } from "#backend/workspace/cloud/cloudHost.ts";
import { FolderBlobService } from "#backend/workspace/cloud/FolderBlobService.ts";

export interface TestCloud extends Disposable {
  /** For files of the test; removed at its end. */
  readonly folder: string;
}

/** Gives this process a profile and a cloud of its own, both in a new folder. */
export function startCloud(): TestCloud {
  const folder = mkdtempSync(join(tmpdir(), "workspace-"));
  const before = { ...cloudHost };
  cloudHost.cacheDir = folder;
  cloudHost.profileDir = join(folder, "profile");
  cloudHost.authorizationClient = { getAccessToken: async () => "user token" };
  BlobContainer.service = new FolderBlobService(join(folder, "cloud"));
  return {
    folder,
    [Symbol.dispose]: () => {
      CloudCaches.destroy();
      BlobContainer.service = undefined;
      for (const name of Object.keys(cloudHost)) delete cloudHost[name as keyof typeof cloudHost];
      Object.assign(cloudHost, before);
      rmSync(folder, { recursive: true });
    },
  };
}
