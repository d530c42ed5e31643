/*
 * Extracts what a changeset has changed into a cache file for the model, and attaches that file to
 * a briefcase for queries. A summary is a row of the VarnixChange schema, a ChangeSet row that
 * ties it to the changeset's id, and rows of a plain SQLite table for the instances. The file is
 * opened or made first and then handed to the extraction, which saves the rows of a summary
 * together. Attaching opens and closes the file by itself before it gives the path to the model's
 * connection.
 */
import { existsSync, mkdirSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { EntoDb, EntoDbOpenMode } from "#backend/sqlite/entosql/EntoDb.ts";
import { BriefcaseManager } from "#backend/sync/BriefcaseManager.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { varnixChange } from "#native/VarnixNative.ts";
import { readChangedInstances } from "./readChangedInstances.ts";

/**
 * extractSummary passes a whole ChangesetFileProps for this, so the names have to match the fields
 * there. As they are all optional, one that doesn't match would just leave its column unset.
 */
export interface ExtendedChangeInfo {
  readonly parentId?: string;
  readonly description?: string;
  /** ISO time. */
  readonly pushDate?: string;
  readonly userCreated?: string;
}

/** The changes of a summary, an instance each, with the names of the properties that changed as JSON. */
const instanceTable = `CREATE TABLE IF NOT EXISTS change_Instance(SummaryId INTEGER NOT NULL, InstanceId INTEGER NOT NULL,
  ClassName TEXT NOT NULL, Opcode INT NOT NULL, IsIndirect INT NOT NULL, Properties TEXT NOT NULL,
  PRIMARY KEY(SummaryId,InstanceId,ClassName)) WITHOUT ROWID`;

/** Under this name, queries on a briefcase reach its summaries. */
const changeCacheAlias = "entochange";

/** Keeps summaries of changesets in a file beside the briefcase: which instances and properties each has changed. */
export const ChangeSummaryManager = {
  /** The caller closes the file. */
  openOrCreateChangesFile(model: VarnixDb): EntoDb {
    if (!model.isOpen) throw new VarnixError(VarnixStatus.BadArg, "Invalid Varnix handle. Varnix must be open.");
    const changesFile = new EntoDb();
    const path = BriefcaseManager.getChangeCachePathName(model.varnixId);
    // Existence alone decides between opening and creating, which is why a failed creation must
    // not leave a file behind.
    if (existsSync(path)) {
      ChangeSummaryManager.openChangeCacheFile(changesFile, path);
      return changesFile;
    }
    try {
      ChangeSummaryManager.createChangeCacheFile(model, changesFile, path);
      return changesFile;
    } catch (error) {
      // Closed before it is deleted, as some platforms refuse to delete an open file. Without the
      // deletion, the next call would try to open a half-made file instead of making a new one.
      changesFile.closeDb();
      rmSync(path, { force: true });
      throw error;
    }
  },

  createChangeCacheFile(model: VarnixDb, changesFile: EntoDb, path: string): void {
    if (!model.isOpen) throw new VarnixError(VarnixStatus.BadArg, "Invalid Varnix object. Varnix must be open.");
    // Only models of a hub have one already.
    mkdirSync(dirname(path), { recursive: true });
    try {
      changesFile.createDb(path);
    } catch (error) {
      // The number of a known error is kept for the caller; anything else that was thrown is
      // reported as a general SQLite error.
      const result = CorvaneError.isError(error) ? error.errorNumber : DbResult.QO_SQLITE_ERROR;
      throw new VarnixError(result, `Failed to create Change Cache file at "${path}".`);
    }
    changesFile.importSchemaProps(varnixChange);
    // The table is plain SQLite and no part of the schema, so importing the schema doesn't make
    // it. It is saved in one go with the schema.
    changesFile.withSqliteStatement(instanceTable, (statement) => statement.stepForWrite());
    changesFile.saveChanges();
  },

  // Opens an existing file and brings its schema to the version that this code uses. A file
  // without the schema is closed again and refused.
  openChangeCacheFile(changesFile: EntoDb, path: string): void {
    changesFile.openDb(path, EntoDbOpenMode.FileUpgrade);
    const sql =
      "SELECT VersionMajor read,VersionWrite write,VersionMinor minor FROM meta.EntoSchemaDef WHERE Name='VarnixChange'";
    // Gives the three numbers in the order read, write, minor, the order in which the schema's
    // version text is split below.
    const version = changesFile.withQueryReader(sql, (reader) =>
      reader.step() ? reader.current.map(Number) : undefined,
    );
    if (!version) {
      changesFile.closeDb();
      throw new VarnixError(DbResult.QO_SQLITE_ERROR, "File is not a valid Change Cache file.");
    }
    // Both sides are compared as numbers, so leading zeros don't matter: "01.00.02" becomes 1,0,2
    // and equals a stored 1, 0 and 2. Any difference leads to an import.
    const required = varnixChange.version.split(".").map(Number);
    if (version.join() !== required.join()) changesFile.importSchemaProps(varnixChange);
  },

  /** The id of a changeset's summary; `undefined` when there is none. */
  isSummaryAlreadyExtracted(changesFile: EntoDb, changesetId: string): Id64String | undefined {
    return changesFile.withQueryReader(
      "SELECT Summary.Id summaryid FROM varnixchange.ChangeSet WHERE KyteId=?",
      (reader) => (reader.step() ? String(reader.current[0]) : undefined),
      new QueryBinder().bindString(1, changesetId),
    );
  },

  /** Notes which changeset a summary is of. */
  addExtendedInfos(
    changesFile: EntoDb,
    changeSummaryId: Id64String,
    changesetId: string,
    { parentId, description, pushDate, userCreated }: ExtendedChangeInfo = {},
  ): void {
    const sql = `INSERT INTO varnixchange.ChangeSet(Summary.Id,KyteId,ParentKyteId,Description,PushDate,UserCreated)
      VALUES(?,?,?,?,?,?)`;
    // The statement is reused, and SQLite keeps bound values when a statement is reset. Without
    // clearing them, a changeset that has no description would get the one of the changeset before
    // it. What isn't bound is stored as NULL.
    changesFile.withCachedWriteStatement(sql, (statement) => {
      statement.clearBindings();
      statement.bindId(1, changeSummaryId);
      statement.bindString(2, changesetId);
      if (parentId) statement.bindString(3, parentId);
      if (description) statement.bindString(4, description);
      if (pushDate) statement.bindDateTime(5, pushDate);
      if (userCreated) statement.bindString(6, userCreated);
      const { status } = statement.stepForInsert();
      if (status !== DbResult.QO_SQLITE_DONE)
        throw new VarnixError(
          status,
          `Failed to add changeset information to extracted change summary ${changeSummaryId}`,
        );
    });
  },

  /** Summarizes a changeset, unless that was done before. `model` is at the changeset or a later one. */
  extractSummary(model: VarnixDb, changesFile: EntoDb, changeset: ChangesetFileProps): Id64String {
    // A repeated call returns the id of the first summary and doesn't read the changeset file.
    const known = ChangeSummaryManager.isSummaryAlreadyExtracted(changesFile, changeset.id);
    if (known !== undefined) return known;
    try {
      // The summary comes first because the rows that follow carry its id.
      const summaryId = insertSummary(changesFile);
      ChangeSummaryManager.addExtendedInfos(changesFile, summaryId, changeset.id, changeset);
      for (const { $meta } of readChangedInstances(model, changeset.pathname)) {
        const { instanceKey, op, isIndirectChange, changeFetchedPropNames } = $meta;
        // The table's key takes an instance of a class once in a summary, so readChangedInstances
        // has to give an instance whole and not once for each of its tables.
        changesFile.withPreparedSqliteStatement("INSERT INTO change_Instance VALUES(?,?,?,?,?,?)", (statement) => {
          statement.bindId(1, summaryId);
          statement.bindId(2, instanceKey.id);
          statement.bindString(3, instanceKey.classFullName);
          statement.bindInteger(4, op);
          statement.bindBoolean(5, isIndirectChange);
          statement.bindString(6, JSON.stringify(changeFetchedPropNames));
          statement.stepForWrite();
        });
      }
      // Nothing is saved before this point. A changeset that isSummaryAlreadyExtracted finds
      // therefore has all of its instance rows too.
      changesFile.saveChanges();
      return summaryId;
    } catch (error) {
      // This also drops changes that the caller made to the file and hasn't saved yet.
      changesFile.abandonChanges();
      throw error;
    }
  },

  /** Lets queries on an open briefcase reach its summaries. */
  attachChangeCache(model: VarnixDb): void {
    // Opened and closed once so that the file exists and has the schema before it is attached by
    // its path.
    ChangeSummaryManager.openOrCreateChangesFile(model).closeDb();
    model.nativeDb.attachDb(BriefcaseManager.getChangeCachePathName(model.varnixId), changeCacheAlias);
  },

  detachChangeCache(model: VarnixDb): void {
    if (!model.isOpen) throw new VarnixError(VarnixStatus.BadRequest, "Briefcase must be open");
    // SQLite doesn't detach a database that is still in use, so the caches are cleared first.
    model.clearCaches();
    try {
      model.nativeDb.detachDb(changeCacheAlias);
    } catch (error) {
      const result = CorvaneError.isError(error) ? error.errorNumber : DbResult.QO_SQLITE_ERROR;
      throw new VarnixError(result, `Failed to detach Change Cache file from ${model.pathName}.`);
    }
  },
} as const;

/** The class has no properties, which EntoSql can't insert. */
function insertSummary(changesFile: EntoDb): Id64String {
  // The id of the class is looked up in the file's own schema tables, so the schema must have been
  // imported. If the class isn't found, the SELECT gives no row and nothing is inserted.
  const sql = `INSERT INTO varnixchange_ChangeSummary(EntoClassId) SELECT c.Id FROM ento_Class c
    JOIN ento_Schema s ON s.Id=c.SchemaId WHERE s.Name='VarnixChange' AND c.Name='ChangeSummary'`;
  changesFile.withSqliteStatement(sql, (statement) => statement.stepForWrite());
  // Takes the highest id for that of the row just added, which holds as long as new rows get
  // higher ids than those there.
  return changesFile.withSqliteStatement("SELECT max(Id) FROM varnixchange_ChangeSummary", (statement) => {
    statement.nextRow();
    return statement.getValueId(0);
  });
}
