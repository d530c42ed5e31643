import type { EntityProps } from "#common/element/EntityProps.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ModelFonts } from "#native/fonts/ModelFonts.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { ClassModel, FileSchemas } from "#native/schema/FileSchemas.ts";
import { guidToBytes, idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { InstanceIds } from "./InstanceIds.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import type { InstanceBehavior, ModelDatabase } from "./ModelDatabase.ts";
import { ReferenceFinder } from "./ReferenceFinder.ts";
import { type ColumnValues, StoredClass } from "./StoredClass.ts";

/** What the operations on instances share while a model file is open. */
export class InstanceStore {
  readonly connection: SqliteConnection;
  readonly ids: InstanceIds;
  /** To measure texts with. */
  readonly fonts: ModelFonts;
  /** The open model above the file, whose classes are called around writes. */
  database: ModelDatabase | undefined;
  private readonly file: EntoFile;
  private knownSchemas: FileSchemas | undefined;
  private readonly storedClasses = new Map<number, StoredClass>();
  /** The ids of core classes and all that derive from them, by name. */
  private readonly descendants = new Map<string, ReadonlySet<number>>();
  private knownReferences: ReferenceFinder | undefined;
  /** The models whose geometry GUID is new in the transaction of that number. */
  private readonly changedModels = new Set<bigint>();
  private changedIn = 0;
  /** The class ids of instances that others refer to, by table, in the transaction of that number. */
  private readonly referred = new Map<string, Map<bigint, number>>();
  private referredIn = 0;

  constructor(file: EntoFile) {
    this.file = file;
    this.connection = file.connection;
    this.ids = new InstanceIds(file.connection);
    this.fonts = new ModelFonts(file.connection);
  }

  get schemas(): FileSchemas {
    const { schemas } = this.file;
    if (schemas !== this.knownSchemas) {
      this.knownSchemas = schemas;
      this.storedClasses.clear();
      this.descendants.clear();
      this.knownReferences = undefined;
    }
    return schemas;
  }

  /** Finds out what refers to an instance. */
  get references(): ReferenceFinder {
    const { schemas } = this;
    this.knownReferences ??= new ReferenceFinder(this.connection, schemas);
    return this.knownReferences;
  }

  /** The class of an instance to be written, by "Schema:Class", which has to derive from one of the core. */
  findClass(fullName: string | undefined, baseName: string): StoredClass {
    if (!this.connection.isInTransaction) this.file.lookForNewSchemas();
    const entoClass = fullName === undefined ? undefined : this.schemas.findClassByFullName(fullName);
    if (!entoClass) throw new CorvaneError(VarnixStatus.BadArg, `There is no class "${fullName ?? ""}"`);
    if (!this.isA(entoClass.id, baseName))
      throw new CorvaneError(VarnixStatus.WrongClass, `"${fullName}" doesn't derive from ${baseName}`);
    if (entoClass.isAbstract) throw new CorvaneError(VarnixStatus.BadArg, `"${fullName}" is abstract`);
    return this.storedClass(entoClass);
  }

  /** The class with an id that the file has for an instance. */
  classById(id: number): StoredClass {
    const entoClass = this.schemas.classById(id);
    if (!entoClass) throw new CorvaneError(VarnixStatus.NotFound, `The file has no class ${idFromInteger(id)}`);
    return this.storedClass(entoClass);
  }

  private storedClass(entoClass: ClassModel): StoredClass {
    let stored = this.storedClasses.get(entoClass.id);
    if (!stored) {
      stored = new StoredClass(this.connection, this.schemas, entoClass);
      this.storedClasses.set(entoClass.id, stored);
    }
    return stored;
  }

  /** Runs the writes of one operation: either all of them stay or none. */
  write<T>(writes: () => T): T {
    this.referred.clear();
    try {
      return this.connection.writeTogether(writes);
    } catch (error) {
      this.changedModels.clear();
      this.referred.clear();
      throw error;
    }
  }

  /**
   * Runs the writes of a new instance and returns its id: when one of them fails, the rows before it go again. Much
   * faster than `write`, for which SQLite keeps a copy of each page that changes.
   */
  writeNew(stored: StoredClass, writes: (id: bigint) => void): Id64String {
    return this.connection.runWrite(() => {
      const id = this.ids.next();
      try {
        writes(id);
        return idFromInteger(id);
      } catch (error) {
        this.changedModels.clear();
        this.referred.clear();
        this.removeRest(stored, id);
        throw error;
      }
    });
  }

  private removeRest(stored: StoredClass, id: bigint): void {
    try {
      stored.delete(id);
    } catch {
      // Half an instance must never be saved.
      this.connection.loseChanges();
    }
  }

  /** Gives a model another geometry GUID, once in each transaction. Caches of its graphics are valid for one GUID. */
  noteGeometryChange(modelId: bigint): void {
    if (this.changedIn !== this.connection.transactionNumber) {
      this.changedIn = this.connection.transactionNumber;
      this.changedModels.clear();
    }
    if (this.changedModels.has(modelId)) return;
    this.changedModels.add(modelId);
    this.connection.write(
      "UPDATE fundo_Model SET GeometryGuid=?,LastMod=julianday('now') WHERE Id=?",
      guidToBytes(Guid.createValue()),
      modelId,
    );
  }

  /** Whether a class is one of the core or derives from it. */
  isA(classId: number, coreClassName: string): boolean {
    const { schemas } = this;
    let descendants = this.descendants.get(coreClassName);
    if (!descendants) {
      descendants = schemas.findClass("FundoCore", coreClassName)?.descendants ?? new Set();
      this.descendants.set(coreClassName, descendants);
    }
    return descendants.has(classId);
  }

  /** An instance can't change its class. */
  checkSameClass({ fullName }: StoredClass, { classFullName }: Partial<EntityProps>): void {
    if (classFullName !== undefined && classFullName.replace(".", ":").toLowerCase() !== fullName.toLowerCase())
      throw new CorvaneError(VarnixStatus.WrongClass, `A ${fullName} can't become a ${classFullName}`);
  }

  /** The class of the instance with an id in a table; `undefined` when there is none. */
  findClassId(table: string, id: bigint): number | undefined {
    const classId = this.connection.readRow(`SELECT EntoClassId FROM ${quote(table)} WHERE Id=?`, id)?.[0];
    return typeof classId === "bigint" ? Number(classId) : undefined;
  }

  /**
   * Like `findClassId`, for what new instances refer to: hundreds of them refer to the same few. What was found is known
   * until anything but an insert happens.
   */
  findReferredClassId(table: string, id: bigint): number | undefined {
    const { connection } = this;
    if (!connection.isInTransaction) return this.findClassId(table, id);
    if (this.referredIn !== connection.transactionNumber) {
      this.referredIn = connection.transactionNumber;
      this.referred.clear();
    }
    let classIds = this.referred.get(table);
    if (!classIds) {
      classIds = new Map();
      this.referred.set(table, classIds);
    }
    let classId = classIds.get(id);
    if (classId === undefined) {
      classId = this.findClassId(table, id);
      if (classId !== undefined) classIds.set(id, classId);
    }
    return classId;
  }

  behaviorOf(stored: StoredClass): InstanceBehavior | undefined {
    return this.database?.getJsClass(stored.fullName);
  }

  /** The row of a record that is to be written. Without a database above, records are rows already. */
  toRow(stored: StoredClass, props: Partial<EntityProps>): InstanceRow {
    const { database } = this;
    const behavior = database && this.behaviorOf(stored);
    if (!database || !behavior?.serialize) return { ...props };
    return behavior.serialize({ ...props, classFullName: stored.fullName }, database);
  }

  /** Checks that what navigation values point at is there, and of a class that their relationship knows. */
  checkReferences({ references, fullName }: StoredClass, values: ColumnValues, except: ReadonlySet<string>): void {
    for (const { key, index, target } of references) {
      const id = values[index];
      if (typeof id !== "bigint" || except.has(key)) continue;
      const classId = this.findReferredClassId(target.table, id);
      if (classId !== undefined && target.classIds.has(classId)) continue;
      throw new CorvaneError(
        VarnixStatus.InvalidId,
        `The "${key}" of ${fullName} has to be a ${target.classNames.join(" or ")}; ${idFromInteger(id)} is none`,
      );
    }
  }
}

/** The integer of an id that has to be one. */
export function requireId(id: Id64String | undefined): bigint {
  const integer = id === undefined ? 0n : idToInteger(id);
  if (integer === 0n) throw new CorvaneError(VarnixStatus.InvalidId, `"${id ?? ""}" is no id`);
  return integer;
}
