import type { ModelProps } from "#common/element/ModelProps.ts";
import type { ModelExtentsProps, ModelQueryParams } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { ModelState } from "./ModelState.ts";
import type { VarnixConnection } from "./VarnixConnection.ts";

export interface ModelQueryOptions extends ModelQueryParams {
  /** Also models that aren't to be listed for people. */
  readonly wantPrivate?: boolean;
  /** Also models that only hold what is to be copied. */
  readonly wantTemplate?: boolean;
}

type ModelStateConstructor = new (props: ModelProps, varnix: VarnixConnection) => ModelState;

/** The models of a connection. Those that were loaded stay at hand. */
export class ConnectionModels implements Iterable<ModelState> {
  /** Raised with models that were loaded, or were deleted after that. */
  readonly onLoadedChanged = new QoEvent<(modelIds: readonly Id64String[]) => void>();
  private readonly varnix: VarnixConnection;
  private readonly loaded = new Map<Id64String, ModelState>();
  private readonly loadedExtents = new Map<Id64String, ModelExtentsProps>();

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  [Symbol.iterator](): Iterator<ModelState> {
    return this.loaded.values();
  }

  /** `undefined` for a model that wasn't loaded. */
  getLoaded(id: Id64String): ModelState | undefined {
    return this.loaded.get(id);
  }

  /** Returns those of the ids that aren't loaded; `undefined` when all are. */
  filterLoaded(ids: Id64Arg): Set<Id64String> | undefined {
    const missing = new Set<Id64String>();
    for (const id of Id64.iterable(ids)) if (Id64.isValid(id) && !this.loaded.has(id)) missing.add(id);
    return missing.size > 0 ? missing : undefined;
  }

  /** Loads models. Those that can't be read are left out. */
  async load(ids: Id64Arg): Promise<void> {
    const missing = this.filterLoaded(ids);
    if (!missing || !this.varnix.isOpen) return;
    try {
      await this.updateLoadedWithModelProps(await this.getProps(missing));
    } catch (error) {
      // A single missing model is an error of the operation.
      Logger.logError(FrontendLoggerCategory.VarnixConnection, error);
    }
  }

  async getProps(ids: Id64Arg): Promise<ModelProps[]> {
    if (!this.varnix.isOpen) return [];
    return this.varnix.read.getModelProps(this.varnix.getRpcProps(), [...Id64.iterable(ids)]);
  }

  /** Makes the states of models that aren't loaded yet. One that fails is logged and leaves the others. */
  async updateLoadedWithModelProps(modelProps: readonly ModelProps[]): Promise<void> {
    await this.setStates(modelProps, false);
  }

  /** Replaces the states of loaded models that have changed. */
  async replaceLoaded(modelProps: readonly ModelProps[]): Promise<void> {
    await this.setStates(modelProps, true);
  }

  private async setStates(modelProps: readonly ModelProps[], isLoaded: boolean): Promise<void> {
    const added: Id64String[] = [];
    for (const props of modelProps) {
      try {
        const modelClass = await this.varnix.findClassFor<ModelStateConstructor>(props.classFullName, ModelState);
        if (props.id === undefined || this.loaded.has(props.id) !== isLoaded) continue;
        this.loaded.set(props.id, new modelClass(props, this.varnix));
        if (!isLoaded) added.push(props.id);
      } catch (error) {
        Logger.logError(FrontendLoggerCategory.VarnixConnection, error, { model: props.id });
      }
    }
    if (added.length > 0) this.onLoadedChanged.raiseEvent(added);
  }

  /** Returns the boxes around the elements of the models that have any. */
  async queryModelRanges(modelIds: Id64Arg): Promise<Range3dProps[]> {
    const results = await this.queryExtents(modelIds);
    const [first] = results;
    if (results.length === 1 && first.status !== VarnixStatus.Success)
      throw new VarnixError(first.status, "error querying model range");
    return results.map(({ extents }) => extents).filter((extents) => extents !== undefined);
  }

  /** Returns the box around all elements of a model; a null range for an empty one. */
  async queryRange(modelId: Id64String): Promise<Range3d> {
    const [extents] = await this.queryModelRanges(modelId);
    return Range3d.fromJSON(extents);
  }

  /** Returns the box around the elements of each model, or why there is none. */
  async queryExtents(modelIds: Id64Arg): Promise<ModelExtentsProps[]> {
    if (!this.varnix.isOpen) return [];
    const ids = [...new Set(Id64.iterable(modelIds))];
    const missing = ids.filter((id) => !this.loadedExtents.has(id));
    if (missing.length > 0)
      for (const extents of await this.varnix.read.queryModelExtents(this.varnix.getRpcProps(), missing))
        this.loadedExtents.set(extents.id, extents);
    return ids.map((id) => this.loadedExtents.get(id)).filter((extents) => extents !== undefined);
  }

  /** Returns the records of models that satisfy a condition. */
  async queryProps(params: ModelQueryOptions = {}): Promise<ModelProps[]> {
    if (!this.varnix.isOpen) return [];
    const { wantPrivate, wantTemplate, where = "", ...query } = params;
    const conditions = [
      // "a OR b" must not keep what is private by its second half.
      ...(where.trim() === "" ? [] : [`(${where})`]),
      ...(wantPrivate ? [] : ["IsPrivate=FALSE"]),
      ...(wantTemplate ? [] : ["IsTemplate=FALSE"]),
    ];
    return this.varnix.read.queryModelProps(this.varnix.getRpcProps(), {
      from: ModelState.classFullName,
      ...query,
      where: conditions.join(" AND "),
    });
  }

  /** Forgets the boxes of models whose geometry has changed. */
  onGeometryChanged(modelIds: Iterable<Id64String>): void {
    for (const id of modelIds) this.forgetExtents(id);
  }

  /** Forgets the box of a model that has changed, loaded or not. */
  forgetExtents(modelId: Id64String): void {
    this.loadedExtents.delete(modelId);
    this.loaded.get(modelId)?.asGeometricModel?.resetRange();
  }

  /** Forgets models that were deleted. */
  unload(modelIds: Iterable<Id64String>): void {
    const removed: Id64String[] = [];
    for (const id of modelIds) {
      if (this.loaded.delete(id)) removed.push(id);
      this.loadedExtents.delete(id);
    }
    if (removed.length > 0) this.onLoadedChanged.raiseEvent(removed);
  }
}
