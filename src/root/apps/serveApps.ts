import { lumaroAppPath } from "#common/host/appFiles.ts";
import type { SessionApp } from "#common/host/SessionApp.ts";
import type { PageServer } from "#shell/PageServer.ts";
import { serveFolder } from "#shell/serveFolder.ts";

/** Gives the page the files of its apps. */
export function serveApps(server: PageServer, apps: readonly SessionApp[] = []): void {
  for (const { id, folder } of apps) {
    const prefix = `${lumaroAppPath}/${encodeURIComponent(id)}`;
    server.handle(prefix, serveFolder(folder, prefix));
  }
}
