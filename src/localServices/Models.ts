/*
 * Joins two stores of the shared models: a FolderHub for the models themselves, and the database
 * for creator, time of creation and extent. Requests about an existing model go through `expect`,
 * which looks it up and checks the rights; `delete` and `toRecord` check none themselves. Creating
 * and deleting both change the hub first and the tables after it, so a refusal by the hub leaves
 * the tables as they were.
 */
import { statSync } from "node:fs";
import { join } from "node:path";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { FolderHub } from "#backend/sync/hub/FolderHub.ts";
import type { HubVarnix, NewVarnixProps } from "#backend/sync/hub/HubAccess.ts";
import type { ExtentRecord, VarnixRecord } from "#clients/models/hubRecords.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { ServiceError, type ServiceUser } from "./createRequestListener.ts";
import type { Right, Rights } from "./Rights.ts";

export interface NewModel extends NewVarnixProps {
  readonly extent?: ExtentRecord;
}

/** The shared models of this machine, with what the hub itself doesn't know of them. */
export class Models {
  private readonly db: StateDb;
  private readonly folder: string;
  readonly rights: Rights;
  /**
   * By user id. A hub is made at the first request and keeps the display name that the user had
   * then.
   */
  private readonly hubs = new Map<string, FolderHub>();

  /** `folder` is that of the backends: without these services they find the same models there. */
  constructor(db: StateDb, folder: string, rights: Rights) {
    this.db = db;
    this.folder = folder;
    this.rights = rights;
  }

  /** For what needs no user. */
  get system(): FolderHub {
    return this.getHub({ id: "system", displayName: "System" });
  }

  /** The hub as a user writes to it. */
  getHub({ id, displayName }: ServiceUser): FolderHub {
    const hub = this.hubs.get(id) ?? new FolderHub(join(this.folder, "hub"), id, displayName);
    this.hubs.set(id, hub);
    return hub;
  }

  /** Finds a model. Throws for one that the user may not see, as if it weren't there, and without the right. */
  async expect(user: ServiceUser, varnixId: string, right: Right): Promise<HubVarnix> {
    // A text that isn't a Guid never reaches the hub and ends in the same 404 as an unknown model.
    const varnix = Guid.isGuid(varnixId) && (await this.find(user, varnixId));
    if (!varnix || !this.rights.has(user, varnix.daxelId, "varnixs_read"))
      throw new ServiceError(404, "VarnixNotFound", "The model isn't there any more, or you may not see it.");
    // Comes after the check for reading, so that only somebody who may read the models learns
    // which right is lacking.
    this.rights.expect(user, varnix.daxelId, right);
    return varnix;
  }

  private async find(user: ServiceUser, varnixId: GuidString): Promise<HubVarnix | undefined> {
    try {
      // The `await` is needed: without it a rejection would pass by the `catch`, and a missing
      // model would not become `undefined`.
      return await this.getHub(user).getVarnix({ varnixId });
    } catch (error) {
      if (VarnixError.isError(error, VarnixStatus.NotFound)) return undefined;
      throw error;
    }
  }

  /**
   * Checks the right and the name before anything is written. `extent` is split off because only
   * the table keeps it, as JSON or NULL.
   */
  async create(user: ServiceUser, { extent, ...props }: NewModel): Promise<GuidString> {
    this.rights.expect(user, props.daxelId, "varnixs_write");
    await this.refuseKnownName(user, props.daxelId, props.varnixName);
    const varnixId = await this.getHub(user).createVarnix(props);
    const sql = "INSERT INTO varnixs(id,creator,created,extent) VALUES(?,?,?,?)";
    const values = [user.id, new Date().toISOString(), extent ? JSON.stringify(extent) : null];
    this.db.write("can't note a new model", sql, varnixId, ...values);
    return varnixId;
  }

  /** Refused while somebody has a copy of it. */
  async delete(user: ServiceUser, varnixId: GuidString): Promise<void> {
    try {
      await this.getHub(user).deleteVarnix({ varnixId });
    } catch (error) {
      // BadRequest is taken to mean that a copy exists and becomes a 409. Other errors go on
      // unchanged, and in both cases the rows stay.
      if (!VarnixError.isError(error, VarnixStatus.BadRequest)) throw error;
      throw new ServiceError(409, "VarnixInUse", error.message ?? "Somebody has a copy of the model");
    }
    this.db.transact(() => {
      this.db.write("can't forget a model", "DELETE FROM varnixs WHERE id=?", varnixId);
      // Must run before the named versions are deleted, since the subquery finds the hidden ones
      // through them.
      const hidden = "DELETE FROM hiddenVersions WHERE versionId IN (SELECT id FROM namedVersions WHERE varnixId=?)";
      this.db.write("can't forget its hidden versions", hidden, varnixId);
      this.db.write("can't forget its versions", "DELETE FROM namedVersions WHERE varnixId=?", varnixId);
    });
  }

  /**
   * Compares exactly, so "Bridge" and "bridge" can be in one project, unlike the names of
   * projects, which ignore case.
   */
  async refuseKnownName(user: ServiceUser, daxelId: string, name: string): Promise<void> {
    const isKnown = (await this.getHub(user).queryVarnixs({ daxelId })).some((varnix) => varnix.name === name);
    if (isKnown) throw new ServiceError(409, "VarnixExists", `The project has a model "${name}" already`);
  }

  toRecord({ varnixId: id, daxelId, name, description }: HubVarnix, origin: string): VarnixRecord {
    // There may be no row; then creator and extent become null and the time comes from the folder.
    const row = this.db.readRow("SELECT creator,created,extent FROM varnixs WHERE id=?", id);
    const [creator, created, extent] = row ?? [];
    return {
      id,
      daxelId,
      name,
      description,
      state: "initialized",
      // For models that were shared without these services, or before their records were damaged, only the folder
      // tells.
      createdDateTime: created ? String(created) : this.findTimeOfFolder(id).toISOString(),
      extent: extent ? JSON.parse(String(extent)) : null,
      _links: { creator: creator ? { href: `${origin}/varnixs/${id}/users/${creator}` } : null },
    };
  }

  private findTimeOfFolder(id: GuidString): Date {
    // Without a folder the result is the start of 1970, so `toRecord` still gets a valid date.
    return statSync(join(this.folder, "hub", id.toLowerCase()), { throwIfNoEntry: false })?.birthtime ?? new Date(0);
  }
}
