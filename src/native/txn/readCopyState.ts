import type { ChangesetIdWithIndex } from "#common/element/ChangesetProps.ts";
import { type FileIds, readCurrentChangeset, readFileIds } from "#native/qvf/fileIds.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { PendingElements } from "./PendingElements.ts";

/** What a model file says of itself without being opened as a model. */
export interface CopyState extends FileIds {
  /** As people know the model. */
  readonly name: string;
  readonly changeset: ChangesetIdWithIndex;
  /** The elements that were changed since then. */
  readonly changedElementCount: number;
}

/** Reads it in a few milliseconds, whether the file is open elsewhere or not. */
export function readCopyState(path: string): CopyState {
  const connection = new SqliteConnection(path, { readonly: true });
  try {
    const [name] = connection.readRow("SELECT coalesce(UserLabel,CodeValue) FROM fundo_Element WHERE Id=1") ?? [];
    return {
      ...readFileIds(connection),
      name: String(name ?? ""),
      changeset: readCurrentChangeset(connection),
      changedElementCount: new PendingElements(connection).read().size,
    };
  } finally {
    connection.close();
  }
}
