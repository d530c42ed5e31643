/*
 * Reads models from an open model file, as shared records or as instances built from them, and
 * finds the model that details an element. Such a model has the id of its element, so codes and
 * other element names are resolved through `varnix.elements`, and the id found there is used for
 * the model. A record is read by way of its key and then cached by id. Modification times and
 * ranges are asked of the file at each call.
 */
import type { EntityConstructor } from "#backend/db/classes/BehaviorClass.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { Model } from "#backend/elements/models/Model.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { Code } from "#common/element/Code.ts";
import type { ModelProps } from "#common/element/ModelProps.ts";
import { Varnix } from "#common/element/Varnix.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { InstanceKey } from "#native/VarnixNative.ts";
import type { ElementArg } from "./Elements.ts";
import { InstanceCache } from "./InstanceCache.ts";
import { InstanceKeyLRUCache } from "./InstanceKeyLRUCache.ts";

/** Names a model by its id, or by the code of the element that it details. */
export type ModelArg = { readonly id: Id64String } | { readonly code: Code };

/** The models of an open model file. */
export class Models {
  /** Loaded records by id, which all callers share. */
  readonly cache = new InstanceCache<Readonly<ModelProps>>(500);
  /**
   * This can't be shared with the elements: ids are looked up in it without regard to the base
   * class, so a model could get the key of the element with the same id.
   */
  readonly instanceKeyCache = new InstanceKeyLRUCache(500);
  private readonly varnix: VarnixDb;

  constructor(varnix: VarnixDb) {
    this.varnix = varnix;
  }

  /** The record is shared: copy it to change it. Throws when there is no such model. */
  getModelProps(id: Id64String): Readonly<ModelProps> {
    const { varnix } = this;
    const cached = varnix.isChanging ? undefined : this.cache.get(id);
    if (cached) return cached;
    // On this path the native side makes the record. It isn't cached, so the next call asks again.
    if (hostState.configuration?.disableThinnedNativeInstanceWorkflow) return varnix.nativeDb.models.getProps(id);
    const row = varnix.nativeDb.instances.read(this.resolveModelKey({ id }));
    const props = varnix.getJsClass(row.classFullName ?? "").deserialize({ row, varnix }) as ModelProps;
    this.cache.set(id, props);
    return props;
  }

  /** Like `getModelProps`; `undefined` when the model is missing or can't be read. */
  tryGetModelProps(id: Id64String): Readonly<ModelProps> | undefined {
    // Any error ends as `undefined` here, whereas `tryGetElementProps` passes on those that aren't
    // NotFound.
    try {
      return this.getModelProps(id);
    } catch {
      return undefined;
    }
  }

  /** Throws when there is no such model, or none of that class. */
  getModel<T extends Model = Model>(modelId: Id64String, modelClass?: EntityConstructor<T>): T {
    // A model that failed to load for another reason is reported as NotFound as well, since
    // `tryGetModelProps` drops the cause.
    const model = this.tryGetModel(modelId, modelClass);
    if (!model) throw new VarnixError(VarnixStatus.NotFound, `Model=${modelId}`);
    return model;
  }

  tryGetModel<T extends Model = Model>(modelId: Id64String, modelClass?: EntityConstructor<T>): T | undefined {
    const props = this.tryGetModelProps(modelId);
    return props && this.varnix.constructEntityOf(props, modelClass);
  }

  resolveModelKey(arg: ModelArg): InstanceKey {
    // The id alone could also mean the element, so the base class says that the model is wanted.
    const partialKey = { id: this.findModelId(arg), baseClassName: "FundoCore:Model" };
    return this.instanceKeyCache.resolve({ partialKey }, this.varnix.nativeDb);
  }

  private findModelId(arg: ModelArg): Id64String {
    if ("id" in arg && arg.id) return arg.id;
    if (!("code" in arg && arg.code))
      throw new VarnixError(VarnixStatus.InvalidId, `Invalid model identifier: ${JSON.stringify(arg)}`);
    // If the code belongs to element 0x20, the model's id is 0x20 too. An unknown code already
    // throws in this call, so the error below is for a record without an id.
    const { id } = this.varnix.elements.getElementProps({ code: arg.code });
    if (id !== undefined) return id;
    const { spec, scope, value } = arg.code;
    throw new VarnixError(
      VarnixStatus.NotFound,
      `Model not found with code: [spec:${spec}, scope:${scope}, value:${value}])`,
    );
  }

  /** The model that details an element. */
  getSubModel<T extends Model = Model>(modeledElementId: ElementArg, modelClass?: EntityConstructor<T>): T {
    const { id } = this.varnix.elements.getElementProps(modeledElementId);
    // The root subject must be stopped here: a model with its id exists, but it holds the subject
    // instead of detailing it, and `getModel` would return it.
    if (id === undefined || id === Varnix.rootSubjectId)
      throw new VarnixError(VarnixStatus.NotFound, "Root subject does not have a sub-model");
    return this.getModel(id, modelClass);
  }

  tryGetSubModel<T extends Model = Model>(
    modeledElementId: ElementArg,
    modelClass?: EntityConstructor<T>,
  ): T | undefined {
    // A missing element gives `undefined`, but other errors in reading the element still reach the
    // caller.
    const id = this.varnix.elements.tryGetElementProps(modeledElementId)?.id;
    return id === undefined || id === Varnix.rootSubjectId ? undefined : this.tryGetModel(id, modelClass);
  }

  queryLastModifiedTime(modelId: Id64String): string {
    return this.varnix.withQueryReader(
      "SELECT LastMod FROM FundoCore:Model WHERE EntoInstanceId=:modelId",
      (reader) => {
        if (reader.step()) return String(reader.current[0]);
        throw new VarnixError(VarnixStatus.InvalidId, `Can't get lastMod time for Model ${modelId}`);
      },
      new QueryBinder().bindId("modelId", modelId),
    );
  }

  /** The box around all that is in a geometric model; null when there is nothing. */
  async queryRange(modelId: Id64String): Promise<Range3d> {
    // The native call blocks until it is done; `async` just turns its result, or its error, into a
    // promise.
    return Range3d.fromJSON(this.varnix.nativeDb.queryModelExtents(modelId).modelExtents);
  }

  /**
   * This leaves the caches of `varnix.elements` alone, though lookups by code go through them.
   */
  clearCaches(): void {
    this.cache.clear();
    this.instanceKeyCache.clear();
  }
}
