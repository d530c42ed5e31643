import { randomInt } from "node:crypto";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { readFileIds } from "./fileIds.ts";

/** Names a property of a file. The ids are 0 where there is just one property of the name. */
export interface FilePropertyKey {
  readonly namespace: string;
  readonly name: string;
  readonly id?: number;
  readonly subId?: number;
}

const isKey = "Namespace=? AND Name=? AND Id=? AND SubId=?";

export function queryFilePropertyString(connection: SqliteConnection, key: FilePropertyKey): string | undefined {
  const value = connection.readRow(`SELECT StrData FROM qo_Prop WHERE ${isKey}`, ...valuesOf(key))?.[0];
  return typeof value === "string" ? value : undefined;
}

export function queryFilePropertyBlob(connection: SqliteConnection, key: FilePropertyKey): Uint8Array | undefined {
  const value = connection.readRow(`SELECT Data FROM qo_Prop WHERE ${isKey}`, ...valuesOf(key))?.[0];
  return value instanceof Uint8Array ? value : undefined;
}

/** Sets text and bytes of a property; without either it is removed. */
export function saveFileProperty(
  connection: SqliteConnection,
  key: FilePropertyKey,
  text: string | undefined,
  bytes?: Uint8Array,
): void {
  if (text === undefined && bytes === undefined) {
    connection.write(`DELETE FROM qo_Prop WHERE ${isKey}`, ...valuesOf(key));
    return;
  }
  connection.write(
    `INSERT INTO qo_Prop(Namespace,Name,Id,SubId,StrData,Data) VALUES(?,?,?,?,?,?)
      ON CONFLICT DO UPDATE SET StrData=excluded.StrData, Data=excluded.Data`,
    ...valuesOf(key),
    text ?? null,
    bytes ?? null,
  );
}

/**
 * The lowest id above all that properties of this name have; 0 for the first one. In a briefcase it is a random one: others
 * add properties to their copies, and stashes hold some that this file doesn't have.
 */
export function queryNextAvailableFileProperty(connection: SqliteConnection, key: FilePropertyKey): number {
  if (readFileIds(connection).briefcaseId !== BriefcaseIdValue.Unassigned) return randomInt(2 ** 32, 2 ** 47);
  const sql = "SELECT coalesce(max(Id)+1,0) FROM qo_Prop WHERE Namespace=? AND Name=?";
  return Number(connection.readRow(sql, key.namespace, key.name)?.[0]);
}

function valuesOf({ namespace, name, id = 0, subId = 0 }: FilePropertyKey): [string, string, number, number] {
  return [namespace, name, id, subId];
}
