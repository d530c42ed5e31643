import { randomInt } from "node:crypto";
import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { FileIds } from "./FileIds.ts";

/** Names a property of a file. The ids are 0 where there is just one property of the name. */
export interface FilePropertyKey {
  readonly namespace: string;
  readonly name: string;
  readonly id?: number;
  readonly subId?: number;
}

const isKey = "Namespace=? AND Name=? AND Id=? AND SubId=?";

/** Named texts and bytes that a model file keeps in addition to its elements. */
export class FileProperties {
  private readonly connection: SqliteConnection;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  queryString(key: FilePropertyKey): string | undefined {
    const value = this.connection.readRow(`SELECT StrData FROM qo_Prop WHERE ${isKey}`, ...valuesOf(key))?.[0];
    return typeof value === "string" ? value : undefined;
  }

  queryBlob(key: FilePropertyKey): Uint8Array | undefined {
    const value = this.connection.readRow(`SELECT Data FROM qo_Prop WHERE ${isKey}`, ...valuesOf(key))?.[0];
    return value instanceof Uint8Array ? value : undefined;
  }

  /** Sets text and bytes of a property. Without either, it is removed. */
  save(key: FilePropertyKey, text: string | undefined, bytes?: Uint8Array): void {
    if (text === undefined && bytes === undefined) {
      this.connection.write(`DELETE FROM qo_Prop WHERE ${isKey}`, ...valuesOf(key));
      return;
    }
    this.connection.write(
      `INSERT INTO qo_Prop(Namespace,Name,Id,SubId,StrData,Data) VALUES(?,?,?,?,?,?)
        ON CONFLICT DO UPDATE SET StrData=excluded.StrData, Data=excluded.Data`,
      ...valuesOf(key),
      text ?? null,
      bytes ?? null,
    );
  }

  /**
   * Returns the lowest id above those of all properties of this name, 0 for the first one. In a briefcase it returns a
   * random id: other copies of the model get properties too, and stashes hold some that this file doesn't have.
   */
  queryNextAvailableId({ namespace, name }: FilePropertyKey): number {
    if (new FileIds(this.connection).briefcaseId !== BriefcaseIdValue.Unassigned) return randomInt(2 ** 32, 2 ** 47);
    const sql = "SELECT coalesce(max(Id)+1,0) FROM qo_Prop WHERE Namespace=? AND Name=?";
    return Number(this.connection.readRow(sql, namespace, name)?.[0]);
  }
}

function valuesOf({ namespace, name, id = 0, subId = 0 }: FilePropertyKey): [string, string, number, number] {
  return [namespace, name, id, subId];
}
