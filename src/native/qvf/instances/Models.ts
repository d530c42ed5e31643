/*
 * Creates, reads, changes and deletes the rows of models, each of which shares its id with the
 * element it details. An id or class name is first resolved to a `StoredClass`, which knows the
 * columns. Records then pass through `toRow` and `toValues` into an array with one place per
 * column, where defaults are filled in and references checked. `insert`, `update` and `delete`
 * finish their checks before they enter `store.write`, so a refused call changes no row.
 */
import type { ModelProps } from "#common/element/ModelProps.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { rootId } from "#native/qvf/modelProps.ts";
import { guidToBytes, idFromInteger, idToInteger } from "#native/sqlite/ids.ts";
import { type InstanceStore, requireId } from "./InstanceStore.ts";
import type { StoredClass } from "./StoredClass.ts";

/**
 * `update` blanks these two and so leaves them out of the reference check. `insert` leaves out
 * only the parent, which it takes from the element.
 */
const checkedApart = new Set(["modeledElement", "parentModel"]);

/**
 * The class comes from the model's own row, not from the caller, so the columns fit what is
 * stored. A missing or zero id throws `InvalidId`, an unknown one `NotFound`.
 */
function findModel(store: InstanceStore, modelId: Id64String | undefined): { id: bigint; stored: StoredClass } {
  const id = requireId(modelId);
  const classId = store.findClassId("fundo_Model", id);
  if (classId === undefined) throw new CorvaneError(VarnixStatus.NotFound, `There is no model ${modelId}`);
  return { id, stored: store.classById(classId) };
}
/** Reads and writes the models of a model file. */
export class Models {
  private readonly store: InstanceStore;

  constructor(store: InstanceStore) {
    this.store = store;
  }

  /** A model as a record, with the name and the model of its element. Throws when it isn't there. */
  getProps(modelId: Id64String): ModelProps {
    const { store } = this;
    const { id, stored } = findModel(store, modelId);
    const row = stored.read(id);
    // Without an element row both stay undefined: the name becomes "" and no parent is added.
    const [name, parentModel] =
      store.connection.readRow("SELECT CodeValue,ModelId FROM fundo_Element WHERE Id=?", id) ?? [];
    return {
      ...(row as unknown as ModelProps),
      name: typeof name === "string" ? name : "",
      ...(typeof parentModel === "bigint" && { parentModel: idFromInteger(parentModel) }),
    };
  }

  /** Writes a new model, which has the id of the element that it details, and returns it. */
  insert(props: ModelProps): Id64String {
    const { store } = this;
    const stored = store.findClass(props.classFullName, "Model");
    const values = stored.toValues(store.toRow(stored, props));
    // The new model gets its id from here; `props.id` isn't looked at.
    const id = values[stored.indexOf("modeledElement")];
    const element =
      typeof id === "bigint"
        ? store.connection.readRow("SELECT EntoClassId,ModelId FROM fundo_Element WHERE Id=?", id)
        : undefined;
    if (typeof id !== "bigint" || !element)
      throw new CorvaneError(VarnixStatus.InvalidId, `${stored.fullName} needs an element that it details`);
    if (store.findClassId("fundo_Model", id) !== undefined)
      throw new CorvaneError(
        DbResult.QO_SQLITE_CONSTRAINT_UNIQUE,
        `The element ${idFromInteger(id)} has a model already`,
      );
    // The element is known to exist by now, but its class must also suit the relationship. The
    // parent is skipped because it is overwritten below.
    store.checkReferences(stored, values, new Set(["parentModel"]));
    const { database } = store;
    // The hook belongs to the class of the element, not of the model, and runs before any row is
    // written.
    if (database)
      store
        .behaviorOf(store.classById(Number(element[0])))
        ?.onSubModelInsert?.({ varnix: database, subModelProps: props });
    // Replaces whatever parent the record named: a model lies in the model that holds its element.
    values[stored.indexOf("parentModel")] = element[1];
    values[stored.indexOf("isPrivate")] ??= 0;
    values[stored.indexOf("isTemplate")] ??= 0;
    const guid = stored.indexOf("geometryGuid");
    // The index is negative for classes without this property.
    if (guid >= 0) values[guid] ??= guidToBytes(Guid.createValue());
    store.write(() => stored.insert(id, values));
    return idFromInteger(id);
  }

  /** Changes what the record has a value for; `null` removes a value. */
  update(props: Partial<ModelProps>): void {
    const { store } = this;
    const { id, stored } = findModel(store, props.id);
    store.checkSameClass(stored, props);
    const values = stored.toValues(store.toRow(stored, props));
    // A model stays with its element.
    for (const key of checkedApart) values.fill(undefined, stored.indexOf(key), stored.indexOf(key) + 1);
    // Removing a flag means 0, as in `insert`: `isPrivate: null` writes 0, while a record without
    // it leaves the column alone.
    for (const key of ["isPrivate", "isTemplate"])
      if (values[stored.indexOf(key)] === null) values[stored.indexOf(key)] = 0;
    store.checkReferences(stored, values, checkedApart);
    store.write(() => stored.update(id, values));
  }

  /** Deletes an empty model. One that still has elements stays, and the call throws. */
  delete(modelId: Id64String): void {
    const { store } = this;
    const { id, stored } = findModel(store, modelId);
    // Throws, so nothing after a refusal runs.
    const refuse = (reason: string) => {
      throw new CorvaneError(VarnixStatus.BadRequest, `The model ${modelId} can't be deleted: ${reason}`);
    };
    if (id === BigInt(rootId)) refuse("it holds the root subject");
    const element = store.connection.readRow("SELECT Id FROM fundo_Element WHERE ModelId=? LIMIT 1", id)?.[0];
    if (typeof element === "bigint") refuse(`${idFromInteger(element)} is in it`);
    const user = store.references.findUser("fundo_Model", stored.entoClass.id, id);
    if (user) refuse(user);
    store.write(() => {
      stored.delete(id);
      const { database } = store;
      if (!database) return;
      // The element has the same id and outlives its model, so its class can still be found. A
      // hook that throws here brings the model back.
      const elementClass = store.findClassId("fundo_Element", id);
      const element = elementClass === undefined ? undefined : store.behaviorOf(store.classById(elementClass));
      const arg = { varnix: database, subModelId: modelId };
      element?.onSubModelDelete?.(arg);
      element?.onSubModelDeleted?.(arg);
      store.behaviorOf(stored)?.onBulkModelEvents?.({ varnix: database, deletedModelIds: [modelId] });
    });
  }

  /** Gives a geometric model another geometry GUID, which marks its cached graphics as out of date. */
  updateGeometryGuid(modelId: Id64String): VarnixStatus {
    const { store } = this;
    // Unlike `requireId`, this lets an id of 0 through to the lookup, and failures are returned as
    // a status.
    const id = idToInteger(modelId);
    const classId = store.findClassId("fundo_Model", id);
    if (classId === undefined) return VarnixStatus.NotFound;
    if (!store.isA(classId, "GeometricModel")) return VarnixStatus.WrongModel;
    // Each call makes a new GUID, whereas `noteGeometryChange` does so once per transaction.
    store.classById(classId).update(id, store.classById(classId).toValues({ geometryGuid: Guid.createValue() }));
    return VarnixStatus.Success;
  }
}
