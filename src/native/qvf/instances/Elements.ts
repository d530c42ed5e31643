/*
 * Inserts, updates and deletes the elements of a model file through an `InstanceStore`. A record
 * becomes a row, the row becomes column values, and these are settled and checked before the
 * element's own statements run. In the values of an update, `undefined` keeps a column as it is
 * and `null` empties it, and the checks rely on that difference. Geometry, children, aspects and
 * relationships sit in tables apart, so a change that touches them goes through `store.write`
 * together with the element. Where the store has a database, the behaviors of the classes are told
 * of the changes.
 */
import type { ElementProps } from "#common/element/ElementProps.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { packGeometry, type StoredGeometry } from "#native/geometry/geometryStream.ts";
import { rootId } from "#native/qvf/modelProps.ts";
import { dbResultOf } from "#native/sqlite/errors.ts";
import { guidFromBytes, guidFromName, idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import { deleteAspectsOf } from "./Aspects.ts";
import { renewPartUsers, settleBox, writeBoxOf } from "./geometryBoxes.ts";
import type { InstanceRow } from "./InstanceRow.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";
import { Instances } from "./Instances.ts";
import type { DeletedElement, ElementInsertOptions } from "./ModelDatabase.ts";
import { deleteRelationshipsOf } from "./Relationships.ts";
import type { ColumnValues, StoredClass } from "./StoredClass.ts";

/** References that have checks of their own. */
const checkedApart = new Set(["model", "parent", "codeScope"]);

/** Writes the elements of a model file. */
export class Elements {
  private readonly store: InstanceStore;

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /** Writes a new element and returns its id. A category gets its default sub-category with the next id. */
  insert(props: ElementProps, options: ElementInsertOptions = {}): Id64String {
    const { store } = this;
    const stored = store.findClass(props.classFullName, "Element");
    const { database } = store;
    const behavior = store.behaviorOf(stored);
    // The hook gets the very object that is turned into a row afterwards, so a value that it sets
    // in `props` is stored too. The class is settled by then.
    if (database) behavior?.onInsert?.({ varnix: database, props, options });
    // With an `onWritten` hook, the element and what the hook does share one outer write, so that
    // a hook that throws doesn't leave the element behind. `writeElement` then starts its own
    // write inside that one.
    if (!database || !behavior?.onWritten) return writeElement(store, stored, props);
    return store.write(() => {
      const id = writeElement(store, stored, props);
      behavior.onWritten?.({ varnix: database, props, id });
      return id;
    });
  }

  /**
   * Changes what the record has a value for; `null` removes a value. The element is found by its id, or else by its
   * federation GUID or code. With a model, its children move along.
   */
  update(props: Partial<ElementProps>): UpdatedElement {
    const { store } = this;
    const id = findElement(store, props);
    const found = store.connection.readRow("SELECT EntoClassId,ModelId,ParentId FROM fundo_Element WHERE Id=?", id);
    if (!found) throw new CorvaneError(VarnixStatus.NotFound, `There is no element ${idFromInteger(id)}`);
    const stored = store.classById(Number(found[0]));
    // Ids from rows are bigints, and so are those in `values`, which is why plain `!==` can tell
    // below whether the model or the parent changes.
    const oldModel = found[1] as bigint;
    const updated = { id: props.id ?? idFromInteger(id), oldModel: idFromInteger(oldModel) };
    store.checkSameClass(stored, props);
    const { database } = store;
    const behavior = store.behaviorOf(stored);
    if (database) behavior?.onUpdate?.({ varnix: database, props, id: updated.id, model: updated.oldModel });
    // Without a database, `props` is taken as a row already and no class turns it into one.
    const row = database ? toUpdateRow(store, stored, props) : props;
    const values = stored.toValues(row);
    settle(store, stored, values, false);
    // Only `null` is refused, as it would empty the column. A key that the record leaves out is
    // `undefined` here and keeps its stored value.
    for (const key of needed)
      if (values[stored.indexOf(key)] === null)
        throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs a valid "${key}"`);
    const model = (values[stored.indexOf("model")] ?? oldModel) as bigint;
    if (model !== oldModel) checkModel(store, stored, model);
    const newParent = values[stored.indexOf("parent")];
    const parent = newParent === undefined ? found[2] : newParent;
    // A new model alone also calls for this check, because the parent that stays is still in the
    // old one. Moving a child from model 0x10 to 0x20 without naming a parent throws `WrongModel`;
    // the record has to set `parent` to `null` or to an element in 0x20.
    if (typeof parent === "bigint" && (model !== oldModel || parent !== found[2])) {
      checkParent(store, parent, model);
      if (isBelowItself(store, id, parent))
        throw new CorvaneError(VarnixStatus.BadArg, "An element can't be below itself");
    }
    checkOthers(store, stored, values);
    const packed = packRowGeometry(stored, row);
    // Bytes equal to the stored ones count as no change and become `undefined`. A `null` passes
    // through and removes the geometry further down.
    const geometry = packed && hasGeometry(store, id, packed) ? undefined : packed;
    settleBox(store, stored, id, row, values, geometry);
    // Comes after the checks, which need the values as given, and before `isVisible`, which asks
    // what is still given. A record that repeats the stored placement then doesn't count as a
    // visible change.
    stored.dropUnchanged(id, values);
    const isVisible =
      store.isA(stored.entoClass.id, "GeometricElement") &&
      (geometry !== undefined || visibleKeys.some((key) => stored.isGiven(key, values)));
    // Both ways of writing below share this, so a duplicate code or GUID is explained alike in
    // either.
    const write = () => explainDuplicates(stored, values, () => stored.update(id, values));
    // One statement needs no precaution to be undone.
    if (
      !behavior?.onWritten &&
      !isVisible &&
      geometry === undefined &&
      model === oldModel &&
      stored.isWithinRoot(values)
    )
      store.connection.runWrite(write);
    else
      store.write(() => {
        // The element goes first, then what hangs on it. `onWritten` comes after the geometry and
        // the children, so the hook finds them in their new state.
        write();
        if (geometry !== undefined) writeGeometry(store, stored, id, geometry);
        if (geometry !== undefined && store.isA(stored.entoClass.id, "GeometryPart")) renewPartUsers(store, id);
        if (model !== oldModel) moveChildren(store, id, model);
        if (database) behavior?.onWritten?.({ varnix: database, props, id: updated.id });
        // The hook above has to run for invisible changes too, so this can't move further up.
        if (!isVisible) return;
        store.noteGeometryChange(model);
        // An element that moves disappears from one model and appears in another, so both have
        // changed.
        if (model !== oldModel) store.noteGeometryChange(oldModel);
      });
    return { ...updated, model: idFromInteger(model) };
  }

  /**
   * Deletes elements together, much faster than one by one, and returns the models that they were in. Returns nothing, with
   * all as it was, when something needs one of them, be it another one, or when one is a category.
   */
  deleteUnneeded(elementIds: readonly Id64String[]): Set<Id64String> | undefined {
    const { store } = this;
    // Interpolating the array joins the ids with commas: "0x10" and "0x11" give `[16,17]`, which
    // `json_each` reads as a table. One parameter is enough for a list of whatever length.
    const ids = `[${elementIds.map(requireId)}]`;
    const rows = store.connection.readRows(
      `SELECT ${rootColumns} FROM fundo_Element WHERE Id IN (SELECT value FROM json_each(?))`,
      ids,
    );
    const rowsByClass = Map.groupBy(rows, ([classId]) => store.classById(Number(classId)));
    // Fewer rows than ids means that an element isn't there or that an id was given twice: three
    // ids with one repeated find two rows, and the call returns `undefined` before it writes.
    if (rows.length < elementIds.length || isAnyNeeded(store, [...rowsByClass.keys()], ids)) return undefined;
    const models = new Set(rows.map(([, , model]) => model as bigint));
    const modelClasses = Array.from(models, (id) => store.findClassId("fundo_Model", id));
    const classes = [...rowsByClass.keys(), ...modelClasses.flatMap((id) => (id ? store.classById(id) : []))];
    // Delete hooks on the class of an element, or on that of a model they are in, also rule out
    // the bulk way. What runs below tells only the bulk hooks.
    if (classes.some((stored) => store.behaviorOf(stored)?.hasDeleteHooks)) return undefined;
    store.write(() => {
      deleteBelongings(store, ids);
      for (const [stored, found] of rowsByClass) {
        stored.deleteAll(`[${found.map(([, id]) => id)}]`);
        // Noted once for each model and class, however many of the elements were in it.
        if (store.isA(stored.entoClass.id, "GeometricElement"))
          for (const model of new Set(found.map(([, , id]) => id as bigint))) store.noteGeometryChange(model);
      }
      // A loop of its own, so that the elements of all classes are gone before the first hook
      // hears of it.
      for (const [stored, found] of rowsByClass) tellDeleted(store, stored, found.map(toDeleted));
    });
    return new Set(Array.from(models, idFromInteger));
  }

  /** Deletes an element with its aspects and relationships. One that others still need stays, and the call throws. */
  delete(elementId: Id64String): void {
    const { store } = this;
    const id = requireId(elementId);
    const found = store.connection.readRow(`SELECT ${rootColumns} FROM fundo_Element WHERE Id=?`, id);
    if (!found) throw new CorvaneError(VarnixStatus.NotFound, `There is no element ${elementId}`);
    const stored = store.classById(Number(found[0]));
    const isCategory = store.isA(stored.entoClass.id, "Category");
    // Deleting a category also deletes its default sub-category.
    const hindrance = findHindrance(store, stored, id, isCategory ? id + 1n : id);
    if (hindrance) throw new CorvaneError(VarnixStatus.BadRequest, `${elementId} can't be deleted: ${hindrance}`);
    store.write(() => {
      // The child goes before its parent. It has the id after the category's, so 0x20 takes 0x21
      // along.
      if (isCategory) removeElement(store, store.findClass("FundoCore:SubCategory", "Element"), id + 1n);
      removeElement(store, stored, id);
      if (store.isA(stored.entoClass.id, "GeometricElement")) store.noteGeometryChange(found[2] as bigint);
      tellDeleted(store, stored, [toDeleted(found)]);
    });
  }
}

/** What is read of an element before it is deleted. */
const rootColumns = "EntoClassId,Id,ModelId,FederationGuid";

/**
 * Takes the columns by position, in the order of `rootColumns`; the two have to change together.
 * The GUID is left out when the column is empty.
 */
function toDeleted([, id, model, guid]: SqliteRow): DeletedElement {
  return {
    id: idFromInteger(id as bigint),
    model: idFromInteger(model as bigint),
    ...(guid instanceof Uint8Array && { federationGuid: guidFromBytes(guid) }),
  };
}

function writeElement(store: InstanceStore, stored: StoredClass, props: ElementProps): Id64String {
  const row = store.toRow(stored, props);
  const values = stored.toValues(row);
  // Also fills in the default code spec and scope, so it has to run before the values are used for
  // the insert.
  checkNewElement(store, stored, values);
  const geometry = packRowGeometry(stored, row);
  // The box belongs to the element's own columns and therefore goes into `values` before the
  // insert. The geometry itself needs the id and follows after it.
  if (geometry) writeBoxOf(store, stored, row, values, geometry);
  if (store.isA(stored.entoClass.id, "Category")) return insertCategory(store, stored, values);
  return store.writeNew(stored, (id) => {
    explainDuplicates(stored, values, () => stored.insert(id, values));
    if (geometry) writeGeometry(store, stored, id, geometry);
    const model = values[stored.indexOf("model")] as bigint;
    if (store.isA(stored.entoClass.id, "GeometricElement")) store.noteGeometryChange(model);
  });
}

function insertCategory(store: InstanceStore, stored: StoredClass, values: ColumnValues): Id64String {
  return store.write(() => {
    // Reserves two ids in a row and returns the first. `insertDefaultSubCategory` counts on the
    // second being free.
    const id = store.ids.next(2);
    explainDuplicates(stored, values, () => stored.insert(id, values));
    insertDefaultSubCategory(store, id, stored, values);
    return idFromInteger(id);
  });
}

function checkNewElement(store: InstanceStore, stored: StoredClass, values: ColumnValues): void {
  // An element without a code has the first code spec, and the root subject as its scope.
  values[stored.indexOf("codeSpec")] ??= 1n;
  values[stored.indexOf("codeScope")] ??= 1n;
  settle(store, stored, values);
  const model = values[stored.indexOf("model")];
  // Catches a model that is left out as well as one that is `null`; from here on it is known to be
  // a bigint.
  if (typeof model !== "bigint") throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs a model`);
  checkModel(store, stored, model);
  const parent = values[stored.indexOf("parent")];
  if (typeof parent === "bigint") checkParent(store, parent, model);
  checkOthers(store, stored, values);
  const isGeometric = store.isA(stored.entoClass.id, "GeometricElement");
  if (isGeometric && typeof values[stored.indexOf("category")] !== "bigint")
    throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs a category`);
}

/** Queries ask for definitions that aren't private, and codes without a value may be there several times. */
function settle(store: InstanceStore, stored: StoredClass, values: ColumnValues, isNew = true): void {
  const code = stored.indexOf("codeValue");
  // SQLite's unique indexes take two NULLs as different but two empty strings as equal, so an
  // empty code has to become `null` to be allowed twice.
  if (values[code] === "") values[code] = null;
  const isPrivate = stored.indexOf("isPrivate");
  if (!store.isA(stored.entoClass.id, "DefinitionElement")) return;
  // A `null` becomes 0 in an update too, while a value that the record leaves out becomes 0 only
  // for a new element. Otherwise each update would make a private definition public.
  if (values[isPrivate] === null || (isNew && values[isPrivate] === undefined)) values[isPrivate] = 0;
}

/** The model has to be there, and one for geometry of the element's kind where the element is geometric. */
function checkModel(store: InstanceStore, { entoClass, fullName }: StoredClass, model: bigint): void {
  const classId = store.findReferredClassId("fundo_Model", model);
  if (classId === undefined)
    throw new CorvaneError(VarnixStatus.InvalidId, `There is no model ${idFromInteger(model)}`);
  // Elements that aren't geometric skip both rounds and may be in a model of either kind.
  for (const dimension of ["3d", "2d"]) {
    if (!store.isA(entoClass.id, `GeometricElement${dimension}`)) continue;
    if (!store.isA(classId, `GeometricModel${dimension}`))
      throw new CorvaneError(
        VarnixStatus.WrongModel,
        `${fullName} can't be in the model ${idFromInteger(model)}, which is no GeometricModel${dimension}`,
      );
  }
}

function checkParent(store: InstanceStore, parent: bigint, model: bigint): void {
  // No row gives `undefined` and thus an error of its own, apart from that for a parent in the
  // wrong model.
  const found = store.connection.readRow("SELECT ModelId FROM fundo_Element WHERE Id=?", parent)?.[0];
  if (found === undefined)
    throw new CorvaneError(VarnixStatus.InvalidId, `There is no element ${idFromInteger(parent)} to be the parent`);
  if (found !== model)
    throw new CorvaneError(
      VarnixStatus.WrongModel,
      `The parent ${idFromInteger(parent)} is in another model than ${idFromInteger(model)}`,
    );
}

function checkOthers(store: InstanceStore, stored: StoredClass, values: ColumnValues): void {
  store.checkReferences(stored, values, checkedApart);
  const scope = values[stored.indexOf("codeScope")];
  // The scope only matters together with a value. In an update that doesn't mention the code, this
  // is `undefined` and the scope isn't looked up.
  const hasCode = typeof values[stored.indexOf("codeValue")] === "string";
  if (hasCode && typeof scope === "bigint" && store.findReferredClassId("fundo_Element", scope) === undefined)
    throw new CorvaneError(
      VarnixStatus.InvalidId,
      `There is no element ${idFromInteger(scope)} to be the code's scope`,
    );
}

/** Says in the element's own terms what is there already. */
function explainDuplicates(stored: StoredClass, values: ColumnValues, write: () => void): void {
  try {
    write();
  } catch (error) {
    // Errors of other kinds, such as a broken foreign key, pass through as they are.
    if (dbResultOf(error) !== DbResult.QO_SQLITE_CONSTRAINT_UNIQUE) throw error;
    const guid = values[stored.indexOf("federationGuid")];
    // SQLite names the columns in its message, which tells a repeated GUID from a repeated code.
    // Without that name in it, the code is taken as the cause.
    const isGuid = String(error).includes("FederationGuid") && guid instanceof Uint8Array;
    const what = isGuid
      ? `federation GUID ${guidFromBytes(guid)}`
      : `code "${values[stored.indexOf("codeValue")] ?? ""}" in the same scope`;
    throw new CorvaneError(DbResult.QO_SQLITE_CONSTRAINT_UNIQUE, `There is an element with the ${what} already`);
  }
}

/** The bytes to store; `null` to remove what is there, `undefined` when the row doesn't mention geometry. */
function packRowGeometry({ hasGeometry }: StoredClass, row: InstanceRow): Uint8Array | null | undefined {
  const geometry = row as StoredGeometry;
  if (!hasGeometry || (geometry.geom === undefined && !geometry.elementGeometryBuilderParams)) return undefined;
  // A `geom` of `null` and a record that packs to nothing both end as `null`, so either removes
  // the stored geometry in an update.
  return geometry.geom === null ? null : (packGeometry(geometry) ?? null);
}

function writeGeometry(store: InstanceStore, stored: StoredClass, id: bigint, bytes: Uint8Array | null): void {
  // Serves inserts and updates alike: a row that is there keeps its id and class and only gets the
  // new stream.
  if (bytes)
    store.connection.write(
      "INSERT INTO fundo_Geometry VALUES(?,?,?) ON CONFLICT DO UPDATE SET Stream=excluded.Stream",
      id,
      stored.entoClass.id,
      bytes,
    );
  else store.connection.write("DELETE FROM fundo_Geometry WHERE Id=?", id);
}

function hasGeometry(store: InstanceStore, id: bigint, bytes: Uint8Array): boolean {
  return store.connection.readRow("SELECT 1 FROM fundo_Geometry WHERE Id=? AND Stream=?", id, bytes) !== undefined;
}

/** The default appearance of elements in the category. It has the category's own name. */
function insertDefaultSubCategory(
  store: InstanceStore,
  category: bigint,
  stored: StoredClass,
  categoryValues: ColumnValues,
): void {
  const subCategory = store.findClass("FundoCore:SubCategory", "Element");
  // Looked up by name, since the id of a code spec may differ from file to file.
  const spec = store.connection.readRow("SELECT Id FROM fundo_CodeSpec WHERE Name=?", FundoCodeSpec.subCategory)?.[0];
  const id = idFromInteger(category);
  const guid = categoryValues[stored.indexOf("federationGuid")];
  // These values go straight to the insert without `checkNewElement`, so code spec, scope and
  // `isPrivate` have to be set here.
  const values = subCategory.toValues({
    model: idFromInteger(categoryValues[stored.indexOf("model")] as bigint),
    parent: { id, relClassName: "FundoCore:CategoryOwnsSubCategories" },
    codeSpec: idFromInteger(spec as bigint),
    codeScope: id,
    codeValue: categoryValues[stored.indexOf("codeValue")] ?? null,
    // Copies of the category agree on it.
    federationGuid: guid instanceof Uint8Array ? guidFromName(`default of ${guidFromBytes(guid)}`) : undefined,
    properties: "{}",
    isPrivate: false,
  });
  // The second of the ids that `insertCategory` reserved. `delete` and `findHindrance` recognize
  // the default sub-category by this distance of one.
  subCategory.insert(category + 1n, values);
}

/** Where an element was before an update, and where it is now. */
export interface UpdatedElement {
  readonly id: Id64String;
  readonly oldModel: Id64String;
  readonly model: Id64String;
}

/** What an element can't be without. */
const needed = ["model", "codeSpec", "codeScope", "category"];
/** What changes how an element is drawn. */
const visibleKeys = ["placement", "category", "model"];

/**
 * The id wins over the GUID and the GUID over the code. Those that lose aren't compared, so a
 * record with an id may bring a new GUID or code for the element. Whether an element has the id
 * shows only when `update` reads its row.
 */
function findElement(store: InstanceStore, { id, federationGuid, code }: Partial<ElementProps>): bigint {
  if (id !== undefined) return requireId(id);
  if (federationGuid) return requireId(new Instances(store).resolveKey({ federationGuid }).id);
  if (code) return requireId(new Instances(store).resolveKey({ code }).id);
  throw new CorvaneError(
    VarnixStatus.InvalidId,
    "The record has no id, federation GUID or code to find its element by",
  );
}

/** Classes turn records into rows for new elements. One that is there keeps what its record doesn't name. */
export function toUpdateRow(store: InstanceStore, stored: StoredClass, props: Partial<ElementProps>): InstanceRow {
  // A new element would get a GUID of its own.
  const named: Partial<ElementProps> = { ...props, federationGuid: props.federationGuid || Guid.empty };
  const row: Record<string, unknown> = store.toRow(stored, named);
  if (!props.federationGuid) row.federationGuid = undefined;
  // The code goes as a whole: a record without one resets all three columns to `undefined`, or
  // what `toRow` put there would replace the stored code.
  if (props.code === undefined) {
    row.codeSpec = undefined;
    row.codeScope = undefined;
    row.codeValue = undefined;
  }
  if (props.parent === undefined) row.parent = undefined;
  return row;
}

/** Whether an element would be below itself with that parent. */
export function isBelowItself(store: InstanceStore, id: bigint, parent: bigint): boolean {
  const seen = new Set<unknown>();
  // Climbs from the new parent until an element has none. If 0x10 is the parent of 0x11 and that
  // of 0x12, putting 0x10 below 0x12 visits 0x12, 0x11 and 0x10, and the answer is yes. `seen`
  // ends the climb when the file has a loop already.
  for (let next: unknown = parent; typeof next === "bigint" && !seen.has(next); ) {
    if (next === id) return true;
    seen.add(next);
    next = store.connection.readRow("SELECT ParentId FROM fundo_Element WHERE Id=?", next)?.[0];
  }
  return false;
}

/** Moves all elements below one into its model. */
export function moveChildren(store: InstanceStore, id: bigint, model: bigint): void {
  // `UNION` drops ids that were found before, so the recursion ends even on a loop; `UNION ALL`
  // wouldn't. The element itself isn't the starting point, its children are.
  const below = `WITH RECURSIVE below(Id) AS
    (SELECT Id FROM fundo_Element WHERE ParentId=?1 UNION SELECT e.Id FROM fundo_Element e JOIN below b ON e.ParentId=b.Id)`;
  // The geometric tables repeat the model's id and have to agree with `fundo_Element`. `ParentId`
  // isn't touched, so each statement finds the same elements.
  for (const table of ["fundo_GeometricElement3d", "fundo_GeometricElement2d", "fundo_Element"])
    store.connection.write(`${below} UPDATE ${table} SET ModelId=?2 WHERE Id IN (SELECT Id FROM below)`, id, model);
}

function removeElement(store: InstanceStore, stored: StoredClass, id: bigint): void {
  deleteBelongings(store, `[${id}]`);
  stored.delete(id);
}

/** Deletes the aspects and relationships of elements that are gone, or are about to go. `ids` is a JSON list. */
export function deleteBelongings(store: InstanceStore, ids: string): void {
  deleteAspectsOf(store, ids);
  deleteRelationshipsOf(store, ids);
}

/** What keeps an element from being deleted, in words. */
function findHindrance(
  store: InstanceStore,
  { entoClass }: StoredClass,
  id: bigint,
  companion: bigint,
): string | undefined {
  // The checks go on from here to the first reason found, and `undefined` means that the element
  // may go.
  if (id === BigInt(rootId)) return "it is the root subject";
  const childSql = "SELECT Id FROM fundo_Element WHERE ParentId=?1 AND Id<>?2 LIMIT 1";
  const child = store.connection.readRow(childSql, id, companion)?.[0];
  if (typeof child === "bigint") return `${idFromInteger(child)} is its child`;
  // A model has the same id as the element that it details, so a look-up by the element's id finds
  // it.
  if (store.findClassId("fundo_Model", id) !== undefined) return "it has a model of its own";
  if (store.isA(entoClass.id, "SubCategory")) {
    const parentSql = "SELECT ParentId FROM fundo_Element WHERE Id=?";
    // Sub-category 0x21 with the parent 0x20 is the default one, while 0x25 with the same parent
    // can go. Deleting the category removes its default without asking here.
    if (store.connection.readRow(parentSql, id)?.[0] === id - 1n) return "it is the default of its category";
  }
  return store.references.findUser("fundo_Element", entoClass.id, id, companion);
}

/** Whether one of some elements can't be deleted, or only together with others. `ids` is a JSON list. */
function isAnyNeeded(store: InstanceStore, classes: readonly StoredClass[], ids: string): boolean {
  const { connection, references } = store;
  const classIds = classes.map(({ entoClass }) => entoClass.id);
  // A child counts even when its parent is in the list as well, so a parent and its child aren't
  // deleted together this way. Categories and sub-categories are ruled out by class, before the
  // queries run.
  return (
    classIds.some((id) => store.isA(id, "Category") || store.isA(id, "SubCategory")) ||
    connection.readRow("SELECT 1 FROM fundo_Element WHERE ParentId IN (SELECT value FROM json_each(?))", ids) !==
      undefined ||
    connection.readRow("SELECT 1 FROM fundo_Model WHERE Id IN (SELECT value FROM json_each(?))", ids) !== undefined ||
    references.hasUsers("fundo_Element", classIds, ids)
  );
}

/** Tells the class of some elements, and the classes of their models. */
function tellDeleted(store: InstanceStore, stored: StoredClass, elements: readonly DeletedElement[]): void {
  const { database } = store;
  if (!database) return;
  store.behaviorOf(stored)?.onBulkDeleted?.({ varnix: database, elements });
  // The class of the elements is told once, the class of a model once per model: five elements
  // from two models make one call and then two. A model that is no longer there is passed over.
  for (const [id, deleted] of Map.groupBy(elements, ({ model }) => model)) {
    const modelClass = store.findClassId("fundo_Model", requireId(id));
    if (modelClass === undefined) continue;
    const elementIds = deleted.map((element) => element.id);
    store
      .behaviorOf(store.classById(modelClass))
      ?.onBulkModelEvents?.({ varnix: database, deletedElementsByModel: [{ id, elementIds }] });
  }
}
