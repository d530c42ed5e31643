import { existsSync, mkdirSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { deleteDbFile } from "#backend/sqlite/deleteDbFile.ts";
import { type SqlRow, StateDb } from "#backend/sqlite/StateDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { copyFile, type ProgressFunction, readChecksum, reportProgress, shareFiles } from "#backend/state/copyFile.ts";
import type {
  ChangesetFileProps,
  ChangesetIdWithIndex,
  ChangesetProps,
  ChangesetType,
} from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { TouchedElements } from "#native/VarnixNative.ts";
import { ChangesetFiles } from "./ChangesetFiles.ts";
import { deleteLeftovers } from "./deleteLeftovers.ts";
import type { ChangesetRange, HubVarnix, NewVarnixProps } from "./HubAccess.ts";
import { type BriefcaseOwner, HubLocks, lockTables } from "./HubLocks.ts";
import { runHubTask } from "./runHubTask.ts";
import { TrialCopy } from "./TrialCopy.ts";

export interface BriefcaseRecord {
  readonly id: number;
  readonly user: string;
  /** What others see. */
  readonly alias: string;
  /** Whether it is in use. An id that was given back is never given out again. */
  readonly assigned: boolean;
}

const tables = `
CREATE TABLE IF NOT EXISTS model(daxelId TEXT NOT NULL, name TEXT NOT NULL, description TEXT NOT NULL, usesLocks INT NOT NULL);
CREATE TABLE IF NOT EXISTS briefcases(id INTEGER PRIMARY KEY AUTOINCREMENT, user TEXT NOT NULL, alias TEXT NOT NULL,
  assigned INT NOT NULL DEFAULT 1);
CREATE TABLE IF NOT EXISTS requests(requestId TEXT PRIMARY KEY, briefcaseId INT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS timeline(csIndex INTEGER PRIMARY KEY, csId TEXT NOT NULL UNIQUE, description TEXT, size NUMBER, type INT,
  pushDate TEXT, user TEXT, briefcaseId INT, uncompressedSize INT);
CREATE TABLE IF NOT EXISTS versions(name TEXT PRIMARY KEY, csIndex INT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS checkpoints(csIndex INTEGER PRIMARY KEY);
CREATE TABLE IF NOT EXISTS checksums(csIndex INTEGER PRIMARY KEY, checksum INT NOT NULL);
CREATE TABLE IF NOT EXISTS lostChangesets(csIndex INTEGER PRIMARY KEY);
CREATE TABLE IF NOT EXISTS place(fileId TEXT NOT NULL);
${lockTables}`;

/** The extension of a new model's folder, until all is there. */
export const unfinishedExtension = ".new";

/** At least so many briefcases can come until a copy of the records is put back that doesn't know them. */
const idsBetweenCopies = 1000;

/** The state before the first changeset. */
const version0: ChangesetProps = {
  description: "version0",
  changesType: 0,
  briefcaseId: 0,
  index: 0,
  size: 0,
  uncompressedSize: 0,
  id: "",
  parentId: "",
  pushDate: "",
  userCreated: "",
};

/**
 * The hub of one model, in a folder that any number of processes use at the same time: `hub.db`, `changesets/<id>`,
 * `copies/<id>`, `checkpoints/<index>`, `version0`, a copy of the first checkpoint, and `trial.qvf`. A file is there before its record, so
 * a process may end at any moment.
 */
export class LocalHub {
  readonly varnixId: GuidString;
  readonly rootDir: string;
  readonly locks: HubLocks;
  private readonly db: StateDb;
  private readonly files: ChangesetFiles;
  private readonly trialCopy: TrialCopy;
  /** Identifies the open file among others of its name. */
  private readonly fileId: string | undefined;
  private readonly user: string;

  /** `user` is the name under which this process writes. */
  constructor(rootDir: string, varnixId: GuidString, user: string) {
    if (!existsSync(rootDir)) throw new VarnixError(VarnixStatus.NotFound, `The hub has no model ${varnixId}`);
    this.fileId = findFileId(rootDir);
    // A new file would begin another history, and give out the same ids again.
    if (this.fileId === undefined)
      throw new VarnixError(DbResult.QO_SQLITE_CANTOPEN, `The hub's records of model ${varnixId} are missing`);
    this.varnixId = varnixId;
    this.rootDir = rootDir;
    this.user = user;
    this.files = new ChangesetFiles(rootDir);
    this.db = new StateDb(join(rootDir, hubFile), tables);
    this.db.keepLog("FULL");
    this.locks = new HubLocks(this.db, (briefcaseId) => this.getOwner(briefcaseId));
    this.trialCopy = new TrialCopy(this);
  }

  /** Makes the folder of a new model, with a copy of a model file as its first checkpoint. */
  static async create(rootDir: string, varnixId: GuidString, props: NewVarnixProps): Promise<void> {
    const unfinished = `${rootDir}${unfinishedExtension}`;
    const checkpoints = join(unfinished, "checkpoints");
    try {
      mkdirSync(checkpoints, { recursive: true });
      mkdirSync(join(unfinished, "changesets"));
      const copy = join(unfinished, firstCheckpointCopy);
      const source = props.version0;
      const { size } = statSync(source);
      await runHubTask(copy, { firstVersion: { source, varnixId, daxelId: props.daxelId } }, size);
      const checksum = await copyFile(copy, join(checkpoints, "0"));
      const db = new StateDb(join(unfinished, hubFile), tables);
      try {
        db.keepLog("FULL");
        const { daxelId, varnixName, description = "", usesLocks = true } = props;
        const sql = "INSERT INTO model(daxelId,name,description,usesLocks) VALUES(?,?,?,?)";
        db.write("can't insert model", sql, daxelId, varnixName, description, usesLocks ? 1 : 0);
        noteCheckpoint(db, 0, checksum);
        notePlace(db, unfinished);
      } finally {
        db.close();
      }
      renameSync(unfinished, rootDir);
    } catch (error) {
      rmSync(unfinished, { recursive: true, force: true });
      throw error;
    }
  }

  /** False when the folder was taken away or replaced since it was opened. What is written then is lost. */
  get isInPlace(): boolean {
    return findFileId(this.rootDir) === this.fileId;
  }

  get varnix(): HubVarnix {
    const row = this.db.readRow("SELECT daxelId,name,description,usesLocks FROM model");
    if (!row) throw new VarnixError(VarnixStatus.NotFound, `The hub has no record of model ${this.varnixId}`);
    const [daxelId, name, description, usesLocks] = row;
    return {
      varnixId: this.varnixId,
      daxelId: String(daxelId),
      name: String(name),
      description: String(description),
      usesLocks: usesLocks !== 0n,
    };
  }

  updateVarnix(name: string, description: string): void {
    this.db.write("can't change the model's record", "UPDATE model SET name=?,description=?", name, description);
  }

  get varnixName(): string {
    return this.varnix.name;
  }

  close(): void {
    this.db.close();
  }

  /** Deletes the model with its history. Refused while there are briefcases of it. */
  cleanup(): void {
    const [briefcase] = this.getBriefcases();
    if (briefcase)
      throw new VarnixError(
        VarnixStatus.BadRequest,
        `${this.varnixName} is still in use: ${briefcase.alias} has a briefcase`,
      );
    this.close();
    rmSync(this.rootDir, { recursive: true, force: true });
  }

  // Briefcases

  /** See `HubAccess.acquireNewBriefcaseId`. */
  acquireNewBriefcaseId(user: string, alias?: string, userName = user, requestId?: string): number {
    return this.db.transact(() => {
      const given = requestId && this.findRequested(requestId, user);
      if (given) return given;
      let id = this.lastBriefcaseId + 1;
      // The records are a copy that was put back: ids may be in use that they don't know.
      if (this.db.readRow("SELECT fileId FROM place")?.[0] !== this.fileId) {
        id += idsBetweenCopies;
        notePlace(this.db, this.rootDir);
      }
      this.insertBriefcase(id, user, alias ?? makeAlias(userName, id));
      const sql = "INSERT OR REPLACE INTO requests(requestId,briefcaseId) VALUES(?,?)";
      if (requestId) this.db.write("can't note the request for a briefcase", sql, requestId, id);
      return id;
    });
  }

  /** The briefcase that a person got for a request, unless it was given back. */
  private findRequested(requestId: string, user: string): number | undefined {
    const sql = "SELECT id FROM requests JOIN briefcases ON id=briefcaseId WHERE requestId=? AND user=? AND assigned=1";
    const row = this.db.readRow(sql, requestId, user);
    return row && Number(row[0]);
  }

  /** Ids up to 1 have a meaning of their own. */
  private get lastBriefcaseId(): number {
    return Math.max(Number(this.db.readRow("SELECT max(id) FROM briefcases")?.[0] ?? 0), 1);
  }

  private insertBriefcase(id: number, user: string, alias: string): void {
    const sql = "INSERT INTO briefcases(id,user,alias) VALUES(?,?,?)";
    this.db.write("can't insert briefcaseId in mock database", sql, id, user, alias);
  }

  /** See `HubAccess.restoreBriefcase`. */
  restoreBriefcase(id: number, user: string, userName = user): void {
    this.db.transact(() => {
      if (this.db.readRow("SELECT 1 FROM briefcases WHERE id=?", id)) return;
      // The next ids follow the highest one.
      if (!Number.isInteger(id) || id <= 1 || id > this.lastBriefcaseId + idsBetweenCopies)
        throw new VarnixError(VarnixStatus.BadArg, `${id} can't be the id of a briefcase of ${this.varnixName}`);
      this.insertBriefcase(id, user, makeAlias(userName, id));
    });
  }

  releaseBriefcaseId(id: number): void {
    this.db.transact(() => {
      this.locks.releaseAllLocks(id, 0);
      this.db.write(`briefcaseId ${id} was not reserved`, "UPDATE briefcases SET assigned=0 WHERE id=?", id);
    });
  }

  getBriefcases(onlyAssigned = true): BriefcaseRecord[] {
    const rows = this.db.readRows(`${selectBriefcases} WHERE assigned>=? ORDER BY id`, onlyAssigned ? 1 : 0);
    return rows.map(toBriefcase);
  }

  getBriefcaseIds(user: string): number[] {
    return this.getBriefcases()
      .filter((briefcase) => briefcase.user === user)
      .map(({ id }) => id);
  }

  /** Also one that was given back. */
  getBriefcase(id: number): BriefcaseRecord {
    const row = this.db.readRow(`${selectBriefcases} WHERE id=?`, id);
    if (!row) throw new VarnixError(VarnixStatus.NotFound, "no briefcase with that id");
    return toBriefcase(row);
  }

  private getOwner(briefcaseId: number): BriefcaseOwner {
    const { alias, user } = this.getBriefcase(briefcaseId);
    const ending = makeAlias("", briefcaseId);
    const name = alias.endsWith(ending) ? alias.slice(0, -ending.length) : alias;
    return { alias, name, isAsking: user === this.user };
  }

  // History

  get latestChangesetIndex(): number {
    return Number(this.db.readRow("SELECT max(csIndex) FROM timeline")?.[0] ?? 0);
  }

  getChangesetIndex(id: string): number {
    if (id === "") return 0;
    const row = this.db.readRow("SELECT csIndex FROM timeline WHERE csId=?", id);
    if (!row) throw new VarnixError(DbResult.QO_SQLITE_DONE, `changeset ${id} not found`);
    return Number(row[0]);
  }

  /** Finds a changeset by its index if there is one, else by its id. */
  resolveChangeset({ id = "", index }: Partial<ChangesetIdWithIndex>): number {
    return index ?? this.getChangesetIndex(id);
  }

  /** Where in the history a briefcase is that asks for locks. Throws when the changeset isn't in it. */
  findPlace({ id, index }: ChangesetIdWithIndex): number {
    const found = this.db.readRow("SELECT csIndex FROM timeline WHERE csId=?", id)?.[0];
    if (id === "" || (found !== undefined && (index ?? Number(found)) === Number(found))) return Number(found ?? 0);
    throw new VarnixError(VarnixHubStatus.PullIsRequired, "pull is required to obtain lock");
  }

  getPreviousIndex(index: number): number {
    return Number(this.db.readRow("SELECT max(csIndex) FROM timeline WHERE csIndex<?", index)?.[0] ?? 0);
  }

  getParentId(index: number): string {
    if (index <= 0) return "";
    const row = this.db.readRow("SELECT csId FROM timeline WHERE csIndex=?", this.getPreviousIndex(index));
    return String(row?.[0] ?? "");
  }

  getChangesetByIndex(index: number): ChangesetProps {
    if (index <= 0) return version0;
    const [changeset] = this.queryChangesets({ first: index, end: index });
    if (!changeset) throw new VarnixError(DbResult.QO_SQLITE_DONE, `changeset at index ${index} not found`);
    return changeset;
  }

  queryChangesets({ first = 0, end = this.latestChangesetIndex }: ChangesetRange = {}): ChangesetProps[] {
    const rows = this.db.readRows(
      `SELECT csIndex,csId,description,size,type,pushDate,user,briefcaseId,uncompressedSize
        FROM timeline WHERE csIndex BETWEEN ? AND ? ORDER BY csIndex`,
      first,
      end,
    );
    let parentId = rows.length > 0 ? this.getParentId(Number(rows[0][0])) : "";
    return rows.map(([index, id, description, size, type, pushDate, user, briefcaseId, uncompressedSize]) => {
      const changeset = {
        id: String(id),
        index: Number(index),
        parentId,
        changesType: Number(type) as ChangesetType,
        description: String(description),
        briefcaseId: Number(briefcaseId),
        pushDate: String(pushDate),
        userCreated: String(user),
        size: Number(size),
        uncompressedSize: Number(uncompressedSize),
      };
      parentId = changeset.id;
      return changeset;
    });
  }

  /** See `HubAccess.pushChangeset`. */
  addChangeset(changeset: Omit<ChangesetFileProps, "index">): Promise<number> {
    this.getBriefcase(changeset.briefcaseId);
    return this.takeChangeset(this.sign(changeset), ({ changed, above }) =>
      this.locks.checkChanges(changed.union(above), changeset.briefcaseId),
    );
  }

  /**
   * See `HubAccess.returnChangeset`. Its changes had the locks that they needed, which are others by now. The person who
   * returns it counts as its author: nothing else is certain.
   */
  returnChangeset(changeset: Omit<ChangesetFileProps, "index">): Promise<number> {
    return this.takeChangeset(this.sign(changeset), () => {});
  }

  private sign<T extends Omit<ChangesetFileProps, "index">>(changeset: T): T {
    return { ...changeset, pushDate: new Date().toISOString(), userCreated: this.user };
  }

  /** Adds a changeset of the model that this one is a copy of, with its date and its user. */
  async copyChangeset(changeset: ChangesetFileProps): Promise<void> {
    const { briefcaseId, userCreated } = changeset;
    // Elements were made under this id: nobody else may get it.
    const sql = "INSERT INTO briefcases(id,user,alias,assigned) VALUES(?,?,?,0) ON CONFLICT DO NOTHING";
    this.db.write("can't reserve briefcaseId", sql, briefcaseId, userCreated, makeAlias(userCreated, briefcaseId));
    await this.takeChangeset(changeset, () => {}, true);
  }

  /** `isTried` is for changesets that a hub has taken already. */
  private async takeChangeset(
    changeset: Omit<ChangesetFileProps, "index">,
    checkLocks: (touched: TouchedElements) => void,
    isTried = false,
  ): Promise<number> {
    const { id, parentId } = changeset;
    const findPlace = (): { readonly index: number; readonly isThere: boolean } => {
      const known = this.db.readRow("SELECT csIndex FROM timeline WHERE csId=?", id);
      if (known) return { index: Number(known[0]), isThere: !this.isLost(Number(known[0])) };
      const { latestChangesetIndex } = this;
      if (this.getChangesetByIndex(latestChangesetIndex).id !== parentId)
        throw new VarnixError(VarnixHubStatus.PullIsRequired, "pull is required to push");
      return { index: latestChangesetIndex + 1, isThere: false };
    };
    const { isThere, index } = findPlace();
    const none = new Set<Id64String>();
    // As far as the changeset says it without the model.
    let touched: TouchedElements = { changed: isThere ? none : await this.files.receive(changeset), above: none };
    if (!isTried && !isThere && !this.isLost(index))
      touched = (await this.tryChangeset({ ...changeset, index })) ?? touched;
    try {
      return this.db.transact(() => {
        const { index, isThere } = findPlace();
        if (isThere) return index;
        // It may have been taken for a leftover of an earlier push. It is copied again then.
        if (!this.files.has(id)) throw new VarnixError(DbResult.QO_SQLITE_BUSY, `The file of changeset ${id} is gone`);
        if (this.isLost(index)) {
          this.db.write("can't note changeset", "DELETE FROM lostChangesets WHERE csIndex=?", index);
          return index;
        }
        checkLocks(touched);
        this.insertChangeset(index, changeset);
        this.locks.noteChangeset(changeset.briefcaseId, index);
        if (this.varnix.usesLocks) this.locks.noteChanges(touched.changed, index);
        return index;
      });
    } catch (error) {
      // Another one came first: this one will be made again.
      if (VarnixError.isError(error, VarnixHubStatus.PullIsRequired)) this.files.delete(id);
      throw error;
    }
  }

  private async tryChangeset(changeset: ChangesetFileProps): Promise<TouchedElements | undefined> {
    const { id } = changeset;
    try {
      return await this.trialCopy.try({ ...changeset, pathname: this.files.pathOf(id) });
    } catch (error) {
      if (VarnixError.isError(error, VarnixStatus.ValidationFailed)) this.files.delete(id);
      throw error;
    }
  }

  private insertChangeset(index: number, changeset: Omit<ChangesetFileProps, "index">): void {
    const { id, description, size, changesType, briefcaseId, uncompressedSize = 0, pushDate, userCreated } = changeset;
    this.db.write(
      "can't insert changeset into timeline",
      `INSERT INTO timeline(csIndex,csId,description,size,type,pushDate,user,briefcaseId,uncompressedSize)
        VALUES(?,?,?,?,?,?,?,?,?)`,
      index,
      id,
      description,
      size,
      changesType,
      pushDate,
      userCreated,
      briefcaseId,
      uncompressedSize,
    );
  }

  /** With the files as they lie in the hub: they are only read there. Throws when one of them isn't as it came. */
  async queryChangesetFiles(range?: ChangesetRange): Promise<ChangesetFileProps[]> {
    const files = this.queryChangesets(range).map((changeset) => ({
      ...changeset,
      pathname: this.files.pathOf(changeset.id),
    }));
    for (const file of files) if (!(await this.files.ensure(file.id))) throw this.noteLost(file);
    return files;
  }

  /** Returns an error that says what people can do. */
  private noteLost({ index, description, userCreated }: ChangesetFileProps): VarnixError {
    const sql = "INSERT INTO lostChangesets(csIndex) VALUES(?) ON CONFLICT DO NOTHING";
    this.db.write("can't note lost changeset", sql, index);
    return new VarnixError(
      VarnixStatus.NotFound,
      `The hub's file of changeset ${index}, "${description}" of ${userCreated}, is damaged. Whoever has this changeset gives it back by getting or sending changes: ask somebody to do that, and try again`,
    );
  }

  private isLost(index: number): boolean {
    return this.db.readRow("SELECT 1 FROM lostChangesets WHERE csIndex=?", index) !== undefined;
  }

  /** See `HubAccess.queryLostChangesets`. */
  queryLostChangesets(): ChangesetProps[] {
    return this.db
      .readRows("SELECT csIndex FROM lostChangesets ORDER BY csIndex")
      .map(([index]) => this.getChangesetByIndex(Number(index)));
  }

  /** See `HubAccess.downloadChangesets`. */
  async downloadChangesets(
    range: ChangesetRange | undefined,
    targetDir: string,
    onProgress?: ProgressFunction,
  ): Promise<ChangesetFileProps[]> {
    const sources = await this.queryChangesetFiles(range);
    const total = sources.reduce((sum, { size }) => sum + size, 0);
    const onCopied = reportProgress(total, onProgress);
    const files = sources.map((changeset) => ({ ...changeset, pathname: join(targetDir, changeset.id) }));
    await shareFiles(
      files.map(({ size, pathname }, i) => ({ source: sources[i].pathname, target: pathname, size })),
      onCopied,
    );
    return files;
  }

  // Named versions

  addNamedVersion({ versionName, csIndex }: { readonly versionName: string; readonly csIndex: number }): void {
    const sql = "INSERT INTO versions(name,csIndex) VALUES(?,?)";
    this.db.write("can't insert named version", sql, versionName, csIndex);
  }

  deleteNamedVersion(versionName: string): void {
    this.db.write("can't delete named version", "DELETE FROM versions WHERE name=?", versionName);
  }

  findNamedVersion(versionName: string): ChangesetProps {
    const row = this.db.readRow("SELECT csIndex FROM versions WHERE name=?", versionName);
    if (!row) throw new VarnixError(VarnixStatus.NotFound, `Named version ${versionName} not found`);
    return this.getChangesetByIndex(Number(row[0]));
  }

  // Checkpoints

  /**
   * Returns where the copy is. A sound one that is there already stays: nobody can replace what others begin with. Throws for a
   * file that isn't this model as it was after the changeset.
   */
  async uploadCheckpoint({
    changesetIndex,
    localFile,
  }: {
    readonly changesetIndex: number;
    readonly localFile: string;
  }): Promise<string> {
    const file = this.checkpointFile(changesetIndex);
    const { id } = this.getChangesetByIndex(changesetIndex);
    const uploaded = `${file}.${Guid.createValue()}`;
    const checksum = await copyFile(localFile, uploaded);
    try {
      const version = { varnixId: this.varnixId, changesetId: id };
      await runHubTask(uploaded, { version }, statSync(uploaded).size);
      if (await this.isIntact(changesetIndex, file)) return file;
      await this.trialCopy.compare(uploaded, changesetIndex);
      // Another process may upload the same version, in a file with other bytes.
      this.db.transact(() => {
        renameSync(uploaded, file);
        noteCheckpoint(this.db, changesetIndex, checksum);
      });
    } finally {
      deleteDbFile(uploaded);
    }
    if (changesetIndex === 0) await copyFile(file, join(this.rootDir, firstCheckpointCopy));
    this.deleteLeftovers();
    return file;
  }

  /** Deletes the files of pushes and uploads that were cut off. */
  private deleteLeftovers(): void {
    deleteLeftovers(join(this.rootDir, "checkpoints"), (name) => !/^\d+$/.test(name));
    try {
      // No changeset gets its record meanwhile.
      this.db.transact(() => {
        const known = new Set(this.db.readRows("SELECT csId FROM timeline").map(([id]) => id));
        this.files.deleteLeftovers(known);
      });
    } catch (error) {
      // Another process writes: the next upload will do.
      if (!VarnixError.isError(error, DbResult.QO_SQLITE_BUSY)) throw error;
    }
  }

  getCheckpoints({ first = 0, end = this.latestChangesetIndex }: ChangesetRange = {}): number[] {
    const sql = "SELECT csIndex FROM checkpoints WHERE csIndex BETWEEN ? AND ? ORDER BY csIndex";
    return this.db.readRows(sql, first, end).map(([index]) => Number(index));
  }

  queryPreviousCheckpoint(changesetIndex: number): number {
    if (changesetIndex <= 0) return 0;
    return Number(this.db.readRow("SELECT max(csIndex) FROM checkpoints WHERE csIndex<=?", changesetIndex)?.[0] ?? 0);
  }

  /** Returns the index of the nearest checkpoint; of two that are equally near, the later one. */
  queryNearestCheckpoint(changesetIndex: number): number {
    const previous = this.queryPreviousCheckpoint(changesetIndex);
    const next = this.db.readRow("SELECT min(csIndex) FROM checkpoints WHERE csIndex>=?", changesetIndex)?.[0];
    if (next === undefined || next === null) return previous;
    return Number(next) - changesetIndex <= changesetIndex - previous ? Number(next) : previous;
  }

  findCheckpointFile(changesetIndex: number): string | undefined {
    const [index] = this.getCheckpoints({ first: changesetIndex, end: changesetIndex });
    return index === undefined ? undefined : this.checkpointFile(index);
  }

  /**
   * Copies the checkpoint at or before a changeset, and returns the changeset that was asked for. Instead of a damaged
   * checkpoint, it is the one before that.
   */
  async downloadCheckpoint({
    changeset,
    targetFile,
    onProgress,
  }: {
    readonly changeset: Partial<ChangesetIdWithIndex>;
    readonly targetFile: string;
    readonly onProgress?: ProgressFunction;
  }): Promise<{ readonly index: number; readonly id: string; readonly checksum: number }> {
    const { index, id } = this.getChangesetByIndex(this.resolveChangeset(changeset));
    for (let checkpoint = this.queryPreviousCheckpoint(index); ; ) {
      const checksum = await this.copyCheckpoint(checkpoint, targetFile, onProgress);
      if (checksum !== undefined) return { index, id, checksum };
      const damage = `Checkpoint ${checkpoint} of ${this.varnixName} is damaged`;
      if (checkpoint === 0) throw new VarnixError(DbResult.QO_SQLITE_CORRUPT, damage);
      Logger.logError(BackendLoggerCategory.Checkpoints, damage);
      checkpoint = this.queryPreviousCheckpoint(checkpoint - 1);
    }
  }

  /** Returns its checksum; nothing, without a copy, when the checkpoint is damaged. The first one is replaced by its copy then. */
  private async copyCheckpoint(
    index: number,
    targetFile: string,
    onProgress?: ProgressFunction,
  ): Promise<number | undefined> {
    const file = this.checkpointFile(index);
    const checksum = await this.copyIntact(index, file, targetFile, onProgress);
    if (checksum !== undefined || index !== 0) return checksum;
    const copy = join(this.rootDir, firstCheckpointCopy);
    const firstChecksum = await this.copyIntact(index, copy, targetFile, onProgress);
    if (firstChecksum === undefined) return undefined;
    Logger.logWarning(BackendLoggerCategory.Checkpoints, `${file} was damaged, and is replaced by its copy`);
    await copyFile(copy, file);
    return firstChecksum;
  }

  /** Copies a file of a checkpoint, and returns its checksum; nothing, without a copy, when it isn't what it was when it came. */
  private async copyIntact(
    index: number,
    file: string,
    targetFile: string,
    onProgress?: ProgressFunction,
  ): Promise<number | undefined> {
    if (!existsSync(file)) return undefined;
    const checksum = await copyFile(file, targetFile, reportProgress(statSync(file).size, onProgress));
    const [expected] = this.db.readRow("SELECT checksum FROM checksums WHERE csIndex=?", index) ?? [];
    // Checkpoints of earlier versions have none.
    if (expected === undefined || Number(expected) === checksum) return checksum;
    rmSync(targetFile);
    return undefined;
  }

  private async isIntact(index: number, file: string): Promise<boolean> {
    const [expected] = this.db.readRow("SELECT checksum FROM checksums WHERE csIndex=?", index) ?? [];
    return expected !== undefined && existsSync(file) && (await readChecksum(file)) === Number(expected);
  }

  /** The index can come from anybody. */
  private checkpointFile(index: number): string {
    if (!Number.isSafeInteger(index) || index < 0)
      throw new VarnixError(VarnixStatus.BadArg, `${JSON.stringify(index)} is not the index of a changeset`);
    return join(this.rootDir, "checkpoints", String(index));
  }
}

const hubFile = "hub.db";
/** Every new briefcase needs the first checkpoint until there is a second one, and no earlier one can stand in for it. */
const firstCheckpointCopy = "version0";

function findFileId(rootDir: string): string | undefined {
  const stats = statSync(join(rootDir, hubFile), { bigint: true, throwIfNoEntry: false });
  return stats && `${stats.dev}:${stats.ino}`;
}

/** So that records which were put back can be told from others. */
function notePlace(db: StateDb, rootDir: string): void {
  const fileId = findFileId(rootDir) ?? "";
  const failure = "can't note the place of the records";
  if (db.write(failure, "UPDATE place SET fileId=?", fileId) === 0)
    db.write(failure, "INSERT INTO place VALUES(?)", fileId);
}

function noteCheckpoint(db: StateDb, changesetIndex: number, checksum: number): void {
  const failure = "can't insert checkpoint into mock db";
  db.transact(() => {
    db.write(failure, "INSERT INTO checkpoints(csIndex) VALUES(?) ON CONFLICT DO NOTHING", changesetIndex);
    const sql =
      "INSERT INTO checksums(csIndex,checksum) VALUES(?,?) ON CONFLICT DO UPDATE SET checksum=excluded.checksum";
    db.write(failure, sql, changesetIndex, checksum);
  });
}

const selectBriefcases = "SELECT id,user,alias,assigned FROM briefcases";

function makeAlias(userName: string, briefcaseId: number): string {
  return `${userName} (${briefcaseId})`;
}

function toBriefcase([id, user, alias, assigned]: SqlRow): BriefcaseRecord {
  return { id: Number(id), user: String(user), alias: String(alias), assigned: assigned !== 0n };
}
