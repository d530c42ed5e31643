import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { EntoDb } from "#backend/sqlite/entosql/EntoDb.ts";
import { ChangesetEntoAdaptor, type ReadChangesOptions } from "./ChangesetEntoAdaptor.ts";
import { SqliteChangesetReader } from "./SqliteChangesetReader.ts";

/** Goes through the instances that a changeset file changes. */
export class ChangesetReader extends ChangesetEntoAdaptor {
  /** `db` is at the changeset, or a later one. */
  static openFile({
    fileName,
    db,
    invert,
    ...options
  }: ReadChangesOptions & {
    readonly fileName: string;
    readonly db: VarnixDb | EntoDb;
    readonly invert?: boolean;
  }): ChangesetReader {
    return new ChangesetReader(SqliteChangesetReader.openGroup({ changesetFiles: [fileName], db, invert }), options);
  }
}
