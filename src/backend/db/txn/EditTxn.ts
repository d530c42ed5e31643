import { checkAspectLock, checkRelationshipLock } from "#backend/db/access/checkOwnerLocks.ts";
import { queryModelId } from "#backend/db/queryModelId.ts";
import type { SaveChangesArgs, VarnixDb } from "#backend/db/VarnixDb.ts";
import type { ElementAspectProps } from "#common/element/ElementAspectProps.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import { RelatedElement } from "#common/element/RelatedElement.ts";
import type { RelationshipProps } from "#common/element/RelationshipProps.ts";
import { EditTxnError } from "#common/errors/EditTxnError.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { defaultSubCategoryId } from "#common/symbology/defaultSubCategoryId.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { ElementInsertOptions, FilePropertyKey } from "#native/VarnixNative.ts";
import { extendError, wrapError } from "./writeErrors.ts";

/** Elements that nothing needs are deleted this many at a time. */
const deletedAtOnce = 1000;

/** What an edit through a database instead of a transaction does: see `ImplicitWriteTxn`. */
export type ImplicitWriteEnforcement = "allow" | "log" | "throw";

/** Where a container with shared views is. */
export interface ViewStoreProps {
  readonly baseUri: string;
  readonly containerId: string;
  readonly storageType: string;
}

/**
 * The way to change a model: what is written through it is saved as one step of the model's history, or not at all.
 * A model has one active transaction at a time. `withEditTxn` starts and ends one around a piece of work.
 */
export class EditTxn {
  static implicitWriteEnforcement: ImplicitWriteEnforcement = "allow";
  /** The namespace of the file properties that hold dictionaries of settings. */
  static readonly settingNamespace = "qvf_Setting";
  /** The file property that says where the model's shared views are. */
  static readonly viewStoreProperty: FilePropertyKey = { namespace: "qvf_View", name: "DefaultViewStore" };

  readonly varnix: VarnixDb;
  /** Shown in the error when another transaction can't start because of this one. */
  readonly description: string;
  /** Its stack tells whose code has started the transaction. */
  origin: Error | undefined;

  constructor(varnix: VarnixDb, description: string) {
    this.varnix = varnix;
    this.description = description;
  }

  /** The transaction itself, or that of a database which takes the writes of those who have none. */
  static from(txnOrDb: EditTxn | VarnixDb): EditTxn {
    return txnOrDb instanceof EditTxn ? txnOrDb : txnOrDb.implicitTxn;
  }

  get isActive(): boolean {
    return this.varnix.activeTxn === this;
  }

  start(): void {
    const { key, activeTxn } = this.varnix;
    if (activeTxn === this) EditTxnError.throwError("already-active", "This EditTxn is already active", key);
    if (activeTxn)
      EditTxnError.throwError(
        "already-active",
        "Cannot start EditTxn while another EditTxn is active",
        key,
        activeTxn.description,
      );
    if (this.varnix.nativeDb.hasUnsavedChanges())
      EditTxnError.throwError("unsaved-changes", "Cannot start a new EditTxn with unsaved changes", key);
    if (this.varnix.isBriefcaseDb() && this.varnix.largeChanges.isRunning) {
      // Waits for the thread that changes the file: what was read before must not be written back over its changes.
      this.varnix.nativeDb.connection.startWriting();
      this.varnix.clearCaches({ instanceCachesOnly: true });
    }
    this.origin = new Error(this.description);
    this.varnix.activeTxn = this;
  }

  /** Saves or drops what was written. When saving fails, the transaction stays active. */
  end(mode: "save" | "abandon" = "save", args?: string | SaveChangesArgs): void {
    this.verifyActive();
    try {
      if (mode === "save") this.saveChanges(args);
      else this.abandonChanges();
    } catch (error) {
      // There is no other way to end it.
      if (mode === "abandon") this.varnix.activeTxn = undefined;
      throw error;
    }
    this.varnix.activeTxn = undefined;
  }

  private verifyActive(): void {
    if (!this.isActive) EditTxnError.throwError("not-active", "EditTxn is not active", this.varnix.key);
  }

  /** Throws when this transaction may not write. */
  verifyWriteable(): void {
    this.verifyActive();
  }

  /** Saves what was written so far. The transaction goes on. */
  saveChanges(args?: string | SaveChangesArgs): void {
    this.verifyWriteable();
    this.varnix.saveChanges(args);
  }

  /** Drops what was written since the last save. The transaction goes on. */
  abandonChanges(): void {
    this.verifyWriteable();
    this.varnix.abandonChanges();
  }

  /** Called when the database closes before the transaction has ended: half of it must not be saved. */
  onClose(): void {
    if (this.varnix.nativeDb.hasUnsavedChanges()) this.varnix.abandonChanges();
  }

  // Elements. With their geometry, the model that holds them changes too.

  /** Returns the new element's id, and sets it in the record. */
  insertElement<T extends ElementProps>(props: T, options: ElementInsertOptions = {}): Id64String {
    this.verifyWriteable();
    const { elements, models, nativeDb } = this.varnix;
    elements.cache.delete(props);
    try {
      props.id = nativeDb.elements.insert(props, options);
    } catch (error) {
      throw extendError(error, (message) => `Error inserting element [${message}]`, { elProps: props });
    }
    models.cache.delete(RelatedElement.idFromJson(props.model));
    return props.id;
  }

  /**
   * Changes what the record has a value for. `null` removes a value, as `RelatedElement.none` does where the value
   * refers to an element.
   */
  updateElement<T extends Partial<ElementProps>>(props: T): void {
    this.verifyWriteable();
    const { nativeDb, models } = this.varnix;
    try {
      const { id, oldModel, model } = nativeDb.elements.update(props);
      this.forgetElement({ id });
      models.cache.delete(model);
      if (model === oldModel) return;
      models.cache.delete(oldModel);
      for (const movedId of this.collectSubtreeIds(id)) this.forgetElement({ id: movedId });
    } catch (error) {
      const explain = (message: string) => `Error updating element [${message}], id: ${props.id}`;
      throw extendError(error, explain, { elProps: props });
    }
  }

  /**
   * Deletes elements in their order, until one of them can't be deleted: those before it stay deleted. One call for many
   * elements takes half the time of a call for each.
   */
  deleteElement(ids: Id64Arg): void {
    this.verifyWriteable();
    const elementIds = [...Id64.toIdSet(ids)];
    for (let first = 0; first < elementIds.length; first += deletedAtOnce) {
      const some = elementIds.slice(first, first + deletedAtOnce);
      if (some.length > 1 && this.deleteUnneeded(some)) continue;
      for (const elementId of some) this.deleteOne(elementId);
    }
  }

  /** Deletes elements together. Returns false, with nothing changed, when that has to be done one by one. */
  private deleteUnneeded(elementIds: readonly Id64String[]): boolean {
    const { locks, models, nativeDb } = this.varnix;
    try {
      for (const id of elementIds) {
        this.forgetElement({ id });
        locks.checkExclusiveLock(id, "element", "delete");
      }
      const modelIds = nativeDb.elements.deleteUnneeded(elementIds);
      for (const id of modelIds ?? []) models.cache.delete(id);
      return modelIds !== undefined;
    } catch {
      // One by one, those before the failure are deleted, and the error names the element.
      return false;
    }
  }

  private deleteOne(elementId: Id64String): void {
    const model = queryModelId(this.varnix, elementId);
    this.forgetElement({ id: elementId });
    try {
      // While it can still be found whose lock covers the element.
      this.varnix.locks.checkExclusiveLock(elementId, "element", "delete");
      this.varnix.nativeDb.elements.delete(elementId);
    } catch (error) {
      const explain = (message: string) => `Error deleting element [${message}], id: ${elementId}`;
      throw extendError(error, explain, { elementId });
    }
    this.forgetElement({ id: elementId });
    // Deleting a category also deletes its default sub-category.
    this.forgetElement({ id: defaultSubCategoryId(elementId) });
    if (model !== undefined) this.varnix.models.cache.delete(model);
  }

  /** An element and all below it, itself first. */
  collectSubtreeIds(rootId: Id64String): Id64String[] {
    const found: Id64String[] = [];
    const open = [rootId];
    for (let id = open.pop(); id !== undefined; id = open.pop()) {
      found.push(id);
      open.push(...this.varnix.elements.queryChildren(id));
    }
    return found;
  }

  /** An element that has a model of its own gives it its name and place. */
  private forgetElement({ id, federationGuid, code }: Partial<ElementProps>): void {
    const { elements, models } = this.varnix;
    elements.cache.delete({ id, federationGuid, code });
    if (id === undefined) {
      elements.instanceKeyCache.delete({ federationGuid, code });
      return;
    }
    elements.instanceKeyCache.deleteById(id);
    models.cache.delete(id);
  }

  // Aspects

  insertAspect<T extends ElementAspectProps>(props: T): Id64String {
    this.verifyWriteable();
    const { locks, nativeDb } = this.varnix;
    return wrapError(
      () => {
        if (props.element) locks.checkExclusiveLock(props.element.id, "element", "insert an aspect");
        return nativeDb.aspects.insert(props);
      },
      (message) => `Error inserting ElementAspect [${message}], class: ${props.classFullName}`,
      props,
    );
  }

  updateAspect<T extends Partial<ElementAspectProps>>(props: T): void {
    this.verifyWriteable();
    wrapError(
      () => {
        checkAspectLock(this.varnix, props.id, "update an aspect");
        this.varnix.nativeDb.aspects.update(props);
      },
      (message) => `Error updating ElementAspect [${message}], id: ${props.id}`,
      props,
    );
  }

  /** Deletes aspects in their order, until one of them can't be deleted. */
  deleteAspect(ids: Id64Arg): void {
    this.verifyWriteable();
    for (const id of Id64.toIdSet(ids))
      wrapError(
        () => {
          checkAspectLock(this.varnix, id, "delete an aspect");
          this.varnix.nativeDb.aspects.delete(id);
        },
        (message) => `Error deleting ElementAspect [${message}], id: ${id}`,
      );
  }

  // Models

  /** Returns the new model's id, which is that of the element it details, and sets it in the record. */
  insertModel<T extends ModelProps>(props: T): Id64String {
    this.verifyWriteable();
    const { locks, nativeDb } = this.varnix;
    props.id = wrapError(
      () => {
        const element = RelatedElement.idFromJson(props.modeledElement);
        if (Id64.isValidId64(element)) locks.checkExclusiveLock(element, "element", "insert a model");
        return nativeDb.models.insert(props);
      },
      (message) => `Error inserting model [${message}], class=${props.classFullName}`,
    );
    return props.id;
  }

  updateModel<T extends Partial<ModelProps>>(props: T): void {
    this.verifyWriteable();
    const { locks, models, nativeDb } = this.varnix;
    if (props.id !== undefined) models.cache.delete(props.id);
    wrapError(
      () => {
        if (props.id !== undefined) locks.checkExclusiveLock(props.id, "model", "update");
        nativeDb.models.update(props);
      },
      (message) => `Error updating model [${message}], id: ${props.id}`,
    );
  }

  /** Marks the model's cached graphics as out of date. */
  updateGeometryGuid(modelId: Id64String): void {
    this.verifyWriteable();
    this.varnix.models.cache.delete(modelId);
    const status = this.varnix.nativeDb.models.updateGeometryGuid(modelId);
    if (status !== VarnixStatus.Success)
      throw new VarnixError(status, `Error updating geometry guid for model ${modelId}`);
  }

  /** Deletes empty models in their order, until one of them can't be deleted. */
  deleteModel(ids: Id64Arg): void {
    this.verifyWriteable();
    const { locks, models, nativeDb } = this.varnix;
    for (const id of Id64.toIdSet(ids)) {
      models.cache.delete(id);
      models.instanceKeyCache.deleteById(id);
      wrapError(
        () => {
          locks.checkExclusiveLock(id, "model", "delete");
          nativeDb.models.delete(id);
        },
        (message) => `Error deleting model [${message}], id: ${id}`,
      );
    }
  }

  // Relationships

  /** Relates two elements. Returns the id of the relationship, and sets it in the record. */
  insertRelationship<T extends RelationshipProps>(props: T): Id64String {
    this.verifyWriteable();
    this.varnix.relationships.checkRelationshipClass(props.classFullName);
    checkRelationshipLock(this.varnix, props);
    props.id = this.varnix.nativeDb.relationships.insert(props);
    return props.id;
  }

  // The model as a whole, and properties of the file

  /** Sets text and bytes of a property; without either it is removed. */
  saveFileProperty(property: FilePropertyKey, text: string | undefined, bytes?: Uint8Array): void {
    this.verifyWriteable();
    if (this.varnix.isBriefcaseDb() && this.varnix.txns.isIndirectChanges)
      throw new VarnixError(VarnixStatus.BadRequest, "Cannot save file property while in an indirect change scope");
    this.varnix.nativeDb.properties.save(property, text, bytes);
  }

  /** Sets the volume that holds what is in the model. */
  updateProjectExtents(extents: Range3dProps): void {
    this.verifyWriteable();
    const range = Range3d.fromJSON(extents);
    if (range.isNull) throw new VarnixError(DbResult.QO_SQLITE_ERROR, "Invalid project extents");
    this.varnix.projectExtents = range;
    this.updateVarnixProps();
  }

  /** Writes what the database object holds for the model as a whole: extents, origin, place on the earth. */
  updateVarnixProps(): void {
    this.verifyWriteable();
    const { nativeDb, rootSubject, projectExtents, globalOrigin, ecefLocation, geographicCoordinateSystem } =
      this.varnix;
    const stored = nativeDb.getVarnixProps().ecefLocation;
    // Several records can name the same place: the one that is there stays.
    const isStored = stored && ecefLocation?.isAlmostEqual(new EcefLocation(stored));
    nativeDb.updateVarnixProps({
      rootSubject,
      projectExtents: projectExtents.toJSON(),
      globalOrigin: globalOrigin.toJSON(),
      ecefLocation: isStored ? stored : ecefLocation?.toJSON(),
      geographicCoordinateSystem: geographicCoordinateSystem?.toJSON(),
    });
    // Without a value that people have set, it follows from the coordinate system.
    const { ecefLocation: location } = nativeDb.getVarnixProps();
    if (!ecefLocation || isStored) this.varnix.ecefLocation = location && new EcefLocation(location);
  }

  /** Keeps a dictionary of settings in the file, in place of the one that has its name. */
  saveSettingDictionary(name: string, dict: object): void {
    this.saveAtOnce("add settings", () =>
      this.runSql(
        "REPLACE INTO qo_Prop(id,SubId,TxnMode,Namespace,Name,strData) VALUES(0,0,0,?,?,?)",
        EditTxn.settingNamespace,
        name,
        JSON.stringify(dict),
      ),
    );
  }

  deleteSettingDictionary(name: string): void {
    this.saveAtOnce("delete settings", () =>
      this.runSql("DELETE FROM qo_Prop WHERE Namespace=? AND Name=?", EditTxn.settingNamespace, name),
    );
  }

  /** Says where the model's shared views are. */
  saveDefaultViewStore({ baseUri, containerId, storageType }: ViewStoreProps): void {
    const text = JSON.stringify({ baseUri, containerId, storageType });
    this.saveAtOnce("update default ViewStore", () => this.saveFileProperty(EditTxn.viewStoreProperty, text));
  }

  /** Writes and saves, unless there are other changes already: they could not be abandoned any more. */
  private saveAtOnce(description: string, write: () => void): void {
    this.verifyWriteable();
    const hasOthers = this.varnix.nativeDb.hasUnsavedChanges();
    write();
    if (!hasOthers) this.saveChanges(description);
  }

  private runSql(sql: string, ...values: string[]): void {
    this.varnix.withSqliteStatement(sql, (statement) => {
      statement.bindValues(values);
      statement.stepForWrite();
    });
  }
}
