import { FileIds } from "#native/qvf/FileIds.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { PendingElements } from "./PendingElements.ts";

/** What a model file says of itself without being opened as a model. */
export interface CopyState extends Readonly<Pick<FileIds, "varnixId" | "daxelId" | "briefcaseId" | "changeset">> {
  /** As people know the model. */
  readonly name: string;
  /** The elements that were changed since the changeset. */
  readonly changedElementCount: number;
}

/** Reads it in a few milliseconds, whether the file is open elsewhere or not. */
export function readCopyState(path: string): CopyState {
  const connection = new SqliteConnection(path, { readonly: true });
  try {
    const [name] = connection.readRow("SELECT coalesce(UserLabel,CodeValue) FROM fundo_Element WHERE Id=1") ?? [];
    const { varnixId, daxelId, briefcaseId, changeset } = new FileIds(connection);
    return {
      varnixId,
      daxelId,
      briefcaseId,
      changeset,
      name: String(name ?? ""),
      changedElementCount: new PendingElements(connection).read().size,
    };
  } finally {
    connection.close();
  }
}
