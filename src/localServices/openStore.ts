/*
 * Opens the SQLite file `services.db` in the given folder and returns it with its tables in place.
 * The file is made with narrow rights before SQLite gets to see it. When `openReplaceableDb`
 * reports an error, the callback moves the old file away and puts an empty private one in its
 * place. The new database then notes where the old one went, under the name `damagedRecords`.
 */
import { chmodSync, closeSync, existsSync, mkdirSync, openSync, renameSync } from "node:fs";
import { join } from "node:path";
import { openReplaceableDb } from "#backend/sqlite/openReplaceableDb.ts";
import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { logCategory } from "./createRequestListener.ts";

/**
 * A table that exists is left as it is, so a column added here doesn't reach a file made earlier.
 * No table refers to another by a foreign key: whoever deletes a row must also delete what belongs
 * to it elsewhere.
 */
const tables = `
CREATE TABLE IF NOT EXISTS state(name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS tokens(kind TEXT NOT NULL, id TEXT NOT NULL, payload TEXT NOT NULL, expires INT, grantId TEXT, uid TEXT,
  PRIMARY KEY(kind,id)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS users(id TEXT PRIMARY KEY, displayName TEXT NOT NULL, givenName TEXT, surname TEXT, email TEXT,
  organizationName TEXT) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS daxels(id TEXT PRIMARY KEY, displayName TEXT NOT NULL, number TEXT, subClass TEXT NOT NULL, parentId TEXT,
  image TEXT, imageName TEXT) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS daxelDetails(daxelId TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS pictures(id TEXT PRIMARY KEY, type TEXT NOT NULL, bytes TEXT NOT NULL);
CREATE TABLE IF NOT EXISTS provisions(id TEXT PRIMARY KEY, daxelId TEXT NOT NULL, started INT NOT NULL, stopped INT, copies TEXT NOT NULL)
  WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS rights(userId TEXT NOT NULL, daxelId TEXT NOT NULL, name TEXT NOT NULL,
  PRIMARY KEY(userId,daxelId,name)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS favorites(userId TEXT NOT NULL, kind TEXT NOT NULL, id TEXT NOT NULL,
  PRIMARY KEY(userId,kind,id)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS recents(userId TEXT NOT NULL, kind TEXT NOT NULL, id TEXT NOT NULL, time INT NOT NULL,
  PRIMARY KEY(userId,kind,id)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS varnixs(id TEXT PRIMARY KEY, creator TEXT NOT NULL, created TEXT NOT NULL, extent TEXT) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS namedVersions(id TEXT PRIMARY KEY, varnixId TEXT NOT NULL, name TEXT NOT NULL, description TEXT,
  changesetId TEXT, changesetIndex INT, creator TEXT NOT NULL, created TEXT NOT NULL, UNIQUE(varnixId,name)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS hiddenVersions(versionId TEXT PRIMARY KEY) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS sites(daxelId TEXT NOT NULL, name TEXT NOT NULL, value TEXT NOT NULL,
  PRIMARY KEY(daxelId,name)) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS deprecated(appId TEXT NOT NULL, version TEXT NOT NULL, PRIMARY KEY(appId,version)) WITHOUT ROWID;`;

/** The name under which the state has the places of records that were set aside. */
export const damagedRecords = "damagedRecords";

/**
 * Opens the records of the local services, which the processes of all profiles share. Only their owner can read the file. A
 * damaged one is set aside, and a new one begun.
 */
export function openStore(folder: string): StateDb {
  // The mode counts only for folders made here. One that exists keeps its rights.
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, "services.db");
  makePrivateFile(path);
  let aside: string | undefined;
  const db = openReplaceableDb(path, tables, (error) => {
    // Only the digits of the UTC time stay, 17 of them down to the millisecond, so the name has no
    // colons, which Windows forbids.
    aside = join(folder, `services-${new Date().toISOString().replace(/\D/g, "")}.db`);
    const details = { aside, error: CorvaneError.getErrorMessage(error) };
    Logger.logError(logCategory, "The records of the local services are damaged, and begin anew", details);
    // SQLite finds the log and its index by the name of the database. Left behind, they would be
    // taken for those of the new file, and the old one would lose what stands only in its log.
    for (const end of ["", "-wal", "-shm"]) if (existsSync(path + end)) renameSync(path + end, aside + end);
    // The path is free after the renaming, so this makes an empty file, which SQLite accepts as an
    // empty database.
    makePrivateFile(path);
  });
  db.keepLog("NORMAL");
  // Set only if the callback ran. The note has to wait until here, as the callback has no open
  // database to write to. A later one replaces it.
  if (aside)
    db.write("can't keep a note", "INSERT OR REPLACE INTO state(name,value) VALUES(?,?)", damagedRecords, aside);
  return db;
}

/** Made before anything is written to it, so that nobody else can open it before its rights are narrowed. */
function makePrivateFile(path: string): void {
  // Appending makes a missing file but keeps the content of one that exists.
  closeSync(openSync(path, "a", 0o600));
  // The mode given to `openSync` counts only for a new file, so an older one is narrowed here.
  chmodSync(path, 0o600);
}
