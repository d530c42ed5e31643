import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { queryLocalValue, saveLocalValue } from "./localValues.ts";

/** Says which model a file holds, and which copy of it it is. */
export interface FileIds {
  readonly varnixId: GuidString;
  /** The project of the model; all zeros when it belongs to none. */
  readonly daxelId: GuidString;
  readonly briefcaseId: number;
}

export function readFileIds(connection: SqliteConnection): FileIds {
  return {
    varnixId: queryLocalValue(connection, "varnixId") ?? Guid.empty,
    daxelId: queryLocalValue(connection, "daxelId") ?? Guid.empty,
    briefcaseId: Number(queryLocalValue(connection, "briefcaseId") ?? 0),
  };
}

/** Writes those that are given. */
export function writeFileIds(connection: SqliteConnection, ids: Partial<FileIds>): void {
  for (const name of ["varnixId", "daxelId"] as const) {
    const id = ids[name];
    if (id === undefined) continue;
    if (!Guid.isGuid(id)) throw new CorvaneError(VarnixStatus.BadArg, `"${id}" is not a GUID`);
    saveLocalValue(connection, name, id.toLowerCase());
  }
  const { briefcaseId } = ids;
  if (briefcaseId === undefined) return;
  if (!Number.isInteger(briefcaseId) || briefcaseId < 0 || briefcaseId >= 2 ** 24)
    throw new CorvaneError(VarnixStatus.BadArg, `${briefcaseId} is not a briefcase id`);
  saveLocalValue(connection, "briefcaseId", String(briefcaseId));
}

export function readCurrentChangeset(connection: SqliteConnection): ChangesetIdWithIndex {
  const json = queryLocalValue(connection, "currentChangeset");
  return json === undefined ? { id: "", index: 0 } : JSON.parse(json);
}

/** Belongs into the transaction that applies or makes the changeset, so that both are kept or neither. */
export function writeCurrentChangeset(connection: SqliteConnection, changeset: ChangesetIdWithIndex): void {
  saveLocalValue(connection, "currentChangeset", JSON.stringify({ id: changeset.id, index: changeset.index }));
}
