import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { queryLocalValue, saveLocalValue } from "./localValues.ts";

/** Says which model a file holds, and which copy of it it is. */
export class FileIds {
  private readonly connection: SqliteConnection;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  /** Another id makes the file another model. */
  get varnixId(): GuidString {
    return queryLocalValue(this.connection, "varnixId") ?? Guid.empty;
  }
  set varnixId(varnixId: GuidString) {
    saveLocalValue(this.connection, "varnixId", requireGuid(varnixId));
  }

  /** The project of the model; all zeros when it belongs to none. */
  get daxelId(): GuidString {
    return queryLocalValue(this.connection, "daxelId") ?? Guid.empty;
  }
  set daxelId(daxelId: GuidString) {
    saveLocalValue(this.connection, "daxelId", requireGuid(daxelId));
  }

  /** An open file gets another one by `resetBriefcaseId` of `QvfDb`. */
  get briefcaseId(): number {
    return Number(queryLocalValue(this.connection, "briefcaseId") ?? 0);
  }
  set briefcaseId(briefcaseId: number) {
    if (!Number.isInteger(briefcaseId) || briefcaseId < 0 || briefcaseId >= 2 ** 24)
      throw new CorvaneError(VarnixStatus.BadArg, `${briefcaseId} is not a briefcase id`);
    saveLocalValue(this.connection, "briefcaseId", String(briefcaseId));
  }

  /** Set it in the transaction that applies or makes the changeset, so that both are kept or neither. */
  get changeset(): ChangesetIdWithIndex {
    const json = queryLocalValue(this.connection, "currentChangeset");
    return json === undefined ? { id: "", index: 0 } : JSON.parse(json);
  }
  set changeset({ id, index }: ChangesetIdWithIndex) {
    saveLocalValue(this.connection, "currentChangeset", JSON.stringify({ id, index }));
  }
}

function requireGuid(id: GuidString): GuidString {
  if (!Guid.isGuid(id)) throw new CorvaneError(VarnixStatus.BadArg, `"${id}" is not a GUID`);
  return id.toLowerCase();
}
