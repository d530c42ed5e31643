/*
 * Opens catalogs over the native app's IPC and wraps the answer in a connection, read-only or
 * editable. Both ways of opening take the same path: announce the opening, await the backend,
 * build the connection with briefcase id 0, then announce the finished connection. Later calls
 * pass the connection's `key` so that the backend knows which catalog is meant.
 */
import type { CatalogInfo, CatalogManifest, OpenCatalogArgs } from "#common/ipc/CatalogFunctions.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { NativeApp } from "#frontend/services/NativeApp.ts";
import { BriefcaseConnection } from "./BriefcaseConnection.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

/** An open catalog: a model with content that is used again and again. It has versions, but no changesets. */
export class CatalogConnection extends BriefcaseConnection {
  static async openReadonly(args: OpenCatalogArgs): Promise<CatalogConnection> {
    VarnixConnection.onBeforeOpen.raiseEvent();
    const props = await NativeApp.catalogIpc.openReadonly(args);
    const connection = new CatalogConnection({ ...props, briefcaseId: 0 }, OpenMode.Readonly);
    // Raised last, so that listeners get a finished connection. If the IPC call rejects,
    // `onBeforeOpen` was raised but this event doesn't follow.
    VarnixConnection.onOpen.raiseEvent(connection);
    return connection;
  }

  static async openEditable(args: OpenCatalogArgs): Promise<EditableCatalogConnection> {
    VarnixConnection.onBeforeOpen.raiseEvent();
    const props = await NativeApp.catalogIpc.openEditable(args);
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
    return NativeApp.catalogIpc.getInfo(this.key);
  }
}

export class EditableCatalogConnection extends CatalogConnection {
  /**
   * The `this is` result lets callers reach `updateManifest` after a check, without a cast.
   */
  override isEditable(): this is EditableCatalogConnection {
    return true;
  }

  updateManifest(manifest: CatalogManifest): Promise<void> {
    return NativeApp.catalogIpc.updateCatalogManifest(this.key, manifest);
  }
}
