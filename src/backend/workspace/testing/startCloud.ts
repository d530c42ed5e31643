import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { hostState } from "#backend/state/hostState.ts";
import { BlobContainer } from "#backend/workspace/cloud/BlobContainerService.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { FolderBlobService } from "#backend/workspace/cloud/FolderBlobService.ts";

export interface TestCloud extends Disposable {
  /** For files of the test; removed at its end. */
  readonly folder: string;
}

/** Gives this process a profile and a cloud of its own, both in a new folder. */
export function startCloud(): TestCloud {
  const folder = mkdtempSync(join(tmpdir(), "workspace-"));
  hostState.cacheDir = folder;
  hostState.profileDir = join(folder, "profile");
  hostState.configuration = { authorizationClient: { getAccessToken: async () => "user token" } };
  BlobContainer.service = new FolderBlobService(join(folder, "cloud"));
  return {
    folder,
    [Symbol.dispose]: () => {
      CloudCaches.destroy();
      BlobContainer.service = undefined;
      hostState.configuration = undefined;
      hostState.settingsSchemas = undefined;
      rmSync(folder, { recursive: true });
    },
  };
}
