/*
 * Passes the page's calls about catalogs on to CatalogDb, which does the work. File names from the
 * page are resolved on the way, so CatalogDb gets paths and not the names as sent. Opening answers
 * with connection properties, and later calls find the open catalog by its key.
 */
import { CatalogDb } from "#backend/sync/CatalogDb.ts";
import type { VarnixConnectionProps } from "#common/element/Varnix.ts";
import {
  type CatalogContainerProps,
  type CatalogFunctions,
  type CatalogInfo,
  type CatalogManifest,
  type CatalogVersion,
  catalogChannel,
  type NewCatalogContainerArgs,
  type NewCatalogVersionArgs,
  type OpenCatalogArgs,
} from "#common/ipc/CatalogFunctions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { IpcHandler } from "./IpcHandler.ts";
import { resolveFileName } from "./openedByPages.ts";

/** Catalogs, for the page. */
export class CatalogVarnixHandler extends IpcHandler implements CatalogFunctions {
  readonly channelName = catalogChannel;

  createNewContainer(args: NewCatalogContainerArgs): Promise<CatalogContainerProps> {
    // The resolved path stands after the spread, so it replaces the name that the page sent.
    return CatalogDb.createNewContainer({ ...args, localCatalogFile: resolveFileName(args.localCatalogFile) });
  }

  acquireWriteLock(args: { readonly containerId: string; readonly username: string }): Promise<void> {
    return CatalogDb.acquireWriteLock(args);
  }

  releaseWriteLock(args: { readonly containerId: string; readonly abandon?: boolean }): Promise<void> {
    return CatalogDb.releaseWriteLock(args);
  }

  async openReadonly(args: OpenCatalogArgs): Promise<VarnixConnectionProps> {
    // The database object stays in the backend; only its connection properties go to the page.
    return (await CatalogDb.openReadonly(withFile(args))).getConnectionProps();
  }

  async openEditable(args: OpenCatalogArgs): Promise<VarnixConnectionProps> {
    return (await CatalogDb.openEditable(withFile(args))).getConnectionProps();
  }

  createNewVersion(
    args: NewCatalogVersionArgs,
  ): Promise<{ readonly oldDb: CatalogVersion; readonly newDb: CatalogVersion }> {
    return CatalogDb.createNewVersion(args);
  }

  async getInfo(key: string): Promise<CatalogInfo> {
    return CatalogDb.findCatalogByKey(key).getInfo();
  }

  async updateCatalogManifest(key: string, manifest: CatalogManifest): Promise<void> {
    const catalog = CatalogDb.findCatalogByKey(key);
    // Checked before anything is written, so a catalog opened with openReadonly is refused with a
    // message that the page can show.
    if (!catalog.isEditable()) throw new VarnixError(VarnixStatus.BadRequest, "The catalog is open for reading only");
    catalog.updateCatalogManifest(manifest);
  }
}

/** Without a container, the name is that of a file, which pages can't choose freely. */
function withFile(args: OpenCatalogArgs): OpenCatalogArgs {
  // { dbName: "a" } gets the resolved path as its dbName, while { containerId: "c", dbName: "a" }
  // passes unchanged, as its name isn't that of a local file.
  return args.containerId === undefined ? { ...args, dbName: resolveFileName(args.dbName ?? "") } : args;
}
