import {
  type CatalogFunctions,
  type CatalogInfo,
  type CatalogManifest,
  catalogChannel,
  type OpenCatalogArgs,
} from "#common/ipc/CatalogFunctions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BriefcaseConnection } from "./BriefcaseConnection.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

/** What the backend offers for catalogs in containers: locks and new versions. */
export const catalogIpc = IpcApp.makeIpcProxy<CatalogFunctions>(catalogChannel);

/** An open catalog: a model with content that is used again and again. It has versions, but no changesets. */
export class CatalogConnection extends BriefcaseConnection {
  static async openReadonly(args: OpenCatalogArgs): Promise<CatalogConnection> {
    const props = await catalogIpc.openReadonly(args);
    const connection = new CatalogConnection({ ...props, briefcaseId: 0 }, OpenMode.Readonly);
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  static async openEditable(args: OpenCatalogArgs): Promise<EditableCatalogConnection> {
    const props = await catalogIpc.openEditable(args);
    const connection = new EditableCatalogConnection({ ...props, briefcaseId: 0 }, OpenMode.ReadWrite);
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  override requireTimeline(): never {
    throw new VarnixError(VarnixStatus.WrongVarnix, "Catalogs have no timeline");
  }

  isEditable(): this is EditableCatalogConnection {
    return false;
  }

  getCatalogInfo(): Promise<CatalogInfo> {
    return catalogIpc.getInfo(this.key);
  }
}

export class EditableCatalogConnection extends CatalogConnection {
  override isEditable(): this is EditableCatalogConnection {
    return true;
  }

  updateManifest(manifest: CatalogManifest): Promise<void> {
    return catalogIpc.updateCatalogManifest(this.key, manifest);
  }
}
