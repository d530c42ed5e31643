import { chmodSync, closeSync, mkdirSync, openSync } from "node:fs";
import { join } from "node:path";
import { StateDb } from "#backend/sqlite/StateDb.ts";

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

/** Opens the records of the local services, which the processes of all profiles share. Only their owner can read the file. */
export function openStore(folder: string): StateDb {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, "services.db");
  // Made first, so that nobody else can open it before its rights are narrowed.
  closeSync(openSync(path, "a", 0o600));
  chmodSync(path, 0o600);
  const db = new StateDb(path, tables);
  db.keepLog("NORMAL");
  return db;
}
