/*
 * Stores a row for each element that a changeset has changed and merges these rows over a range of
 * changesets to compare two versions. processChangesets fills the tables from changeset files,
 * with the model at hand for what the changes leave out. The comparisons then need nothing but the
 * tables: they turn two changeset ids into indexes, go through the rows between them in order and
 * keep one entry for an element. Both the file and the merging rely on indexes that grow with the
 * versions.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { EntoDb } from "#backend/sqlite/entosql/EntoDb.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { TypeOfChange } from "#common/element/TypeOfChange.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ChangedInstance } from "./ChangesetEntoAdaptor.ts";
import { readChangedInstances } from "./readChangedInstances.ts";

/** Lists of equal length: what is at one place in them belongs to one element. */
export interface ChangedElements {
  readonly elements: readonly Id64String[];
  /** "Schema:Class". */
  readonly classNames: readonly string[];
  /**
   * Over several changesets, an element that was inserted and then updated counts as inserted.
   */
  readonly opcodes: readonly DbOpcode[];
  /** Bits of `TypeOfChange`. */
  readonly type: readonly number[];
  /**
   * The id is "0" where neither the change, the model nor a later deletion told which model it
   * was.
   */
  readonly modelIds: readonly Id64String[];
}

/** The models that changed elements are in. */
export interface ChangedModels {
  readonly modelIds: readonly Id64String[];
}

/**
 * An element has one row for each changeset, whatever the number of its changes there. The unique
 * id keeps a changeset from being stored under two indexes.
 */
const tables = [
  "CREATE TABLE changed_Changeset(ChangesetIndex INTEGER PRIMARY KEY, ChangesetId TEXT NOT NULL UNIQUE)",
  `CREATE TABLE changed_Element(ChangesetIndex INT NOT NULL, ElementId TEXT NOT NULL, ClassName TEXT NOT NULL,
    Opcode INT NOT NULL, Type INT NOT NULL, ModelId TEXT NOT NULL, PRIMARY KEY(ChangesetIndex,ElementId)) WITHOUT ROWID`,
];

/** Which elements each changeset has changed, so that two versions can be compared without the changesets. */
export class ChangedElementsDb extends EntoDb {
  override createDb(path: string): void {
    super.createDb(path);
    for (const sql of tables) this.withSqliteStatement(sql, (statement) => statement.stepForWrite());
    this.saveChanges();
  }

  /** Adds changesets that follow those that are there. `db` is at the last of them, or a later one. */
  processChangesets(db: VarnixDb, changesets: readonly ChangesetFileProps[]): void {
    // The changesets are saved together or not at all, so a failure in the third also drops the
    // first two.
    try {
      for (const { index, id, pathname } of changesets) {
        // The index is the primary key, so a changeset that is already there makes the whole call
        // fail instead of being added twice.
        this.insert("INSERT INTO changed_Changeset VALUES(?,?)", index, id);
        for (const instance of readChangedInstances(db, pathname, { classes: ["FundoCore:Element"] }))
          this.insertElement(db, index, instance);
      }
      // Changes of elements that were deleted later don't say what these were.
      this.insert(`UPDATE changed_Element AS e SET ClassName=d.ClassName, ModelId=d.ModelId
        FROM (SELECT ElementId,ClassName,ModelId FROM changed_Element WHERE Opcode=${DbOpcode.Delete}) d
        WHERE e.ModelId='0' AND d.ElementId=e.ElementId`);
      this.saveChanges();
    } catch (error) {
      this.abandonChanges();
      throw error;
    }
  }

  private insertElement(db: VarnixDb, index: number, instance: ChangedInstance): void {
    const { instanceKey, op } = instance.$meta;
    const { id, classFullName } = instanceKey;
    // An update only has the model when the element has moved to another one.
    const given = (instance.model as { readonly id: Id64String } | undefined)?.id;
    // The model comes from the change itself, else from the element as the model has it now. "0"
    // marks a row for an element that is gone by now, and processChangesets then fills in class
    // and model from the row of its deletion.
    const modelId = given ?? db.elements.tryGetElementProps(id)?.model ?? "0";
    // If an element comes up again in the same changeset, the bits of both changes are joined,
    // while class, opcode and model stay those of the first.
    const sql = `INSERT INTO changed_Element VALUES(?,?,?,?,?,?)
      ON CONFLICT(ChangesetIndex,ElementId) DO UPDATE SET Type=Type|excluded.Type`;
    this.insert(sql, index, id, classFullName, op, typeOf(instance), modelId);
  }

  private insert(sql: string, ...values: (string | number)[]): void {
    this.withPreparedSqliteStatement(sql, (statement) => {
      statement.bindValues(values);
      statement.stepForWrite();
    });
  }

  /** What has changed from just after the first changeset to the second one. What came and went in between is left out. */
  getChangedElements(startChangesetId: string, endChangesetId: string): ChangedElements {
    const first = this.findIndex(startChangesetId);
    const last = this.findIndex(endChangesetId);
    const found = new Map<Id64String, { className: string; opcode: DbOpcode; type: number; modelId: Id64String }>();
    const sql = `SELECT ElementId,ClassName,Opcode,Type,ModelId FROM changed_Element
      WHERE ChangesetIndex>? AND ChangesetIndex<=? ORDER BY ChangesetIndex`;
    this.withPreparedSqliteStatement(sql, (statement) => {
      // The two ids may come in either order. The lower end is left out and the upper one
      // included: between indexes 1 and 3, the changes of 2 and 3 are read.
      statement.bindValues([Math.min(first, last), Math.max(first, last)]);
      while (statement.nextRow()) {
        const id = statement.getValueString(0);
        const known = found.get(id);
        const opcode = statement.getValueInteger(2) as DbOpcode;
        // This needs the rows in the order of the changesets, so that the insert is known when the
        // delete comes. For whoever compares the two versions, the element was in neither.
        if (known?.opcode === DbOpcode.Insert && opcode === DbOpcode.Delete) {
          found.delete(id);
          continue;
        }
        // Class and model are those of the latest change, the bits of all changes add up, and an
        // insert stays an insert through later updates.
        found.set(id, {
          className: statement.getValueString(1),
          opcode: known?.opcode === DbOpcode.Insert ? known.opcode : opcode,
          type: (known?.type ?? 0) | statement.getValueInteger(3),
          modelId: statement.getValueString(4),
        });
      }
    });
    // A Map gives its keys and values in the same order, which keeps the lists below aligned.
    const rows = [...found.values()];
    return {
      elements: [...found.keys()],
      classNames: rows.map(({ className }) => className),
      opcodes: rows.map(({ opcode }) => opcode),
      type: rows.map(({ type }) => type),
      modelIds: rows.map(({ modelId }) => modelId),
    };
  }

  /**
   * Names a model once, however many of its elements changed. An element that moved counts for the
   * model of its latest change in the range.
   */
  getChangedModels(startChangesetId: string, endChangesetId: string): ChangedModels {
    const { modelIds } = this.getChangedElements(startChangesetId, endChangesetId);
    return { modelIds: [...new Set(modelIds)] };
  }

  /** The empty id means the state before the first changeset. */
  private findIndex(changesetId: string): number {
    // Stored changesets are read with an index above the lower end, so 0 takes in those from index
    // 1 on.
    if (changesetId === "") return 0;
    const sql = "SELECT ChangesetIndex FROM changed_Changeset WHERE ChangesetId=?";
    return this.withPreparedSqliteStatement(sql, (statement) => {
      statement.bindString(1, changesetId);
      if (statement.nextRow()) return statement.getValueInteger(0);
      throw new VarnixError(VarnixStatus.NotFound, `Changeset ${changesetId} was not processed yet`);
    });
  }
}

/**
 * Changes of these properties count as a change of placement and not as one of ordinary
 * properties.
 */
const placement = new Set(["origin", "yaw", "pitch", "roll", "rotation", "boxLow", "boxHigh"]);

/**
 * Turns the tables and property names of a change into bits. A change of origin and UserLabel
 * gives Placement and Property together; one of lastMod alone adds nothing.
 */
function typeOf({ $meta }: ChangedInstance): number {
  const { tables: changed, changeFetchedPropNames, isIndirectChange } = $meta;
  let type: number = isIndirectChange ? TypeOfChange.Indirect : TypeOfChange.NoChange;
  // Geometry is told by the table that was changed, which is why the loop below passes over
  // geometryStream.
  if (changed.includes("fundo_Geometry")) type |= TypeOfChange.Geometry;
  for (const name of changeFetchedPropNames) {
    if (placement.has(name)) type |= TypeOfChange.Placement;
    else if (name === "parent") type |= TypeOfChange.Parent;
    else if (name !== "lastMod" && name !== "geometryStream") type |= TypeOfChange.Property;
  }
  return type;
}
