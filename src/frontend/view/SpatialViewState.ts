/*
 * Joins a model selector to a 3d view and supplies the tile tree references by which its models
 * are drawn. The selector says which ids are viewed, `forEachModel` finds those that are loaded,
 * and `getModelTreeRefs` keeps one reference for each, rebuilding its map only when a flag says
 * that the selection has changed. While the view is attached to a viewport, listeners on the
 * selector and on the connection's models set that flag and raise `onViewedModelsChanged`.
 * Deactivated models stay in the selector and are remembered by id.
 */
import type { ContextRealityModelProps } from "#common/display/ContextRealityModels.ts";
import { RealityModelDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type {
  CategorySelectorProps,
  ModelSelectorProps,
  SpatialViewDefinitionProps,
  ViewStateProps,
} from "#common/element/ViewStateProps.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import type { GeometricModel3dState } from "#frontend/connection/ModelState.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createTreeRef } from "#frontend/tiles/model/createTreeRef.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { DisplayStyle3dState } from "./DisplayStyleState.ts";
import { leaveOutStrays } from "./leaveOutStrays.ts";
import { mapServices } from "./mapServices.ts";
import { CategorySelectorState, ModelSelectorState } from "./selectors.ts";
import type { AttachedViewport } from "./ViewState.ts";
import { ViewState3d } from "./ViewState3d.ts";

/** Which of the references that draw models are meant. */
export type TileTreeReferenceKind = "all" | "animated" | "primary" | "section";

/** A view of models in the coordinates of the project. */
export class SpatialViewState extends ViewState3d {
  static override readonly className: string = "SpatialViewDefinition";

  /** Raised while the view is attached to a viewport, when other models are shown. */
  readonly onViewedModelsChanged = new QoEvent();
  private selectorOfModels: ModelSelectorState;
  /**
   * Set only between attaching and detaching; it removes both listeners at once.
   */
  private removeModelListener: (() => void) | undefined;
  /** Keyed by model, made when the view is first drawn and again after the selector has changed. */
  private treeRefs: Map<Id64String, TileTreeReference> | undefined;
  /**
   * Holds ids rather than references, so a model stays deactivated when its reference is made
   * anew. A clone starts with an empty set.
   */
  private readonly deactivatedModels = new Set<Id64String>();

  constructor(
    props: SpatialViewDefinitionProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | SpatialViewState,
    displayStyle: DisplayStyle3dState,
    modelSelector: ModelSelectorState,
  ) {
    super(props, varnix, categories, displayStyle);
    // A view given in place of a category selector means that this is a copy: the selector is then
    // cloned, so that adding a model to one view leaves the other alone. Otherwise the caller's
    // selector is used itself.
    this.selectorOfModels = categories instanceof SpatialViewState ? modelSelector.clone() : modelSelector;
  }

  static createFromProps(props: ViewStateProps, varnix: VarnixConnection): SpatialViewState {
    const { modelSelectorProps } = props;
    // Checked before anything is built, since the cast below would hide the missing record from
    // the compiler.
    if (!modelSelectorProps) throw new Error("The record of a spatial view has no modelSelectorProps");
    return new SpatialViewState(
      props.viewDefinitionProps as SpatialViewDefinitionProps,
      varnix,
      new CategorySelectorState(props.categorySelectorProps as CategorySelectorProps, varnix),
      new DisplayStyle3dState(props.displayStyleProps, varnix),
      new ModelSelectorState(modelSelectorProps as ModelSelectorProps, varnix),
    );
  }

  /** Returns a view that shows no model yet, from above unless another rotation is given. */
  static createBlank(varnix: VarnixConnection, origin: XYAndZ, extents: XYAndZ, rotation?: Matrix3d): SpatialViewState {
    const props: ElementProps = { classFullName: "", model: Id64.invalid, code: { spec: "0x1", scope: "0x1" } };
    // Origin and extents are left empty in the record and set through the view's own setters
    // below.
    const view = new SpatialViewState(
      { ...props, classFullName: SpatialViewState.classFullName, origin: {}, extents: {} },
      varnix,
      new CategorySelectorState(
        { ...props, classFullName: CategorySelectorState.classFullName, categories: [] },
        varnix,
      ),
      new DisplayStyle3dState({ ...props, classFullName: DisplayStyle3dState.classFullName }, varnix),
      new ModelSelectorState({ ...props, classFullName: ModelSelectorState.classFullName, models: [] }, varnix),
    );
    view.setOrigin(origin);
    view.setExtents(extents);
    if (rotation) view.setRotation(rotation);
    return view;
  }

  override clone(varnix: VarnixConnection = this.varnix): SpatialViewState {
    // The JSON holds only the id of the model selector, so the selector itself is handed over too;
    // the constructor clones it because `this` is a view.
    return new SpatialViewState(this.toJSON(), varnix, this, this.getDisplayStyle3d(), this.selectorOfModels);
  }

  /**
   * Writes the selector's id in two forms, as a relation and as a plain id. The list of models is
   * not in here but in `toProps`.
   */
  override toJSON(): SpatialViewDefinitionProps {
    const modelSelectorId = this.selectorOfModels.id;
    return { ...super.toJSON(), modelSelector: { id: modelSelectorId }, modelSelectorId };
  }

  override toProps(): ViewStateProps {
    return { ...super.toProps(), modelSelectorProps: this.selectorOfModels.toJSON() };
  }

  override isSpatialView(): this is SpatialViewState {
    return true;
  }

  // The models

  get modelSelector(): ModelSelectorState {
    return this.selectorOfModels;
  }

  set modelSelector(selector: ModelSelectorState) {
    if (selector === this.selectorOfModels) return;
    // Read first, because it decides whether the new selector gets listeners. A detached view only
    // marks its references as outdated and raises no event.
    const isAttached = this.isAttachedToViewport;
    // The listener hangs on the id set of the old selector, which would otherwise go on updating
    // this view.
    this.unregisterModelSelectorListeners();
    this.selectorOfModels = selector;
    this.markModelSelectorChanged();
    if (!isAttached) return;
    this.registerModelSelectorListeners();
    this.onViewedModelsChanged.raiseEvent();
  }

  override viewsModel(modelId: Id64String): boolean {
    return this.selectorOfModels.containsModel(modelId);
  }

  /**
   * Ids whose model isn't loaded, or isn't a geometric 3d model, are passed over without an error.
   */
  override forEachModel(visit: (model: GeometricModel3dState) => void): void {
    for (const id of this.selectorOfModels.models) {
      const model = this.varnix.models.getLoaded(id)?.asGeometricModel3d;
      if (model) visit(model);
    }
  }

  protected override preload(request: HydrateViewStateRequest): void {
    super.preload(request);
    // `modelIds` stays unset when there is nothing to ask for.
    const missing = this.varnix.models.filterLoaded(this.selectorOfModels.models);
    if (missing) request.modelIds = [...missing];
  }

  protected override async postload(response: HydrateViewStateResponse): Promise<void> {
    await Promise.all([
      super.postload(response),
      this.varnix.models.updateLoadedWithModelProps(response.modelProps ?? []),
    ]);
  }

  /** Marks the references to the models' tile trees as outdated: they are made again when the view is next drawn. */
  markModelSelectorChanged(): void {
    this.isSelectorChanged = true;
  }

  /**
   * A flag is used instead of dropping the map, because the old map is still needed to carry
   * references over.
   */
  private isSelectorChanged = true;

  override getModelTreeRefs(): Iterable<TileTreeReference> {
    if (this.isSelectorChanged || !this.treeRefs) {
      this.isSelectorChanged = false;
      const before = this.treeRefs;
      const treeRefs = new Map<Id64String, TileTreeReference>();
      this.treeRefs = treeRefs;
      this.forEachModel((model) => {
        // Models that stay in view keep their reference. Going from models A and B to B and C, B's
        // is taken over, C's is created and A's is dropped.
        treeRefs.set(model.id, before?.get(model.id) ?? this.createTreeRef(model));
      });
    }
    return this.treeRefs.values();
  }

  private createTreeRef(model: GeometricModel3dState): TileTreeReference {
    const reality = model.asSpatialModel?.isRealityModel ? model.asSpatialModel : undefined;
    const { createRealityModelReference } = mapServices;
    // This calls the imported function, not this method. Reality models take this path too while
    // no service for them is registered.
    if (!reality || !createRealityModelReference) return createTreeRef(this, model);
    const { tilesetUrl, rdSourceKey } = reality.jsonProperties as Partial<ContextRealityModelProps>;
    return createRealityModelReference({
      varnix: this.varnix,
      displayStyle: this.displayStyle,
      modelId: reality.id,
      rdSourceKey,
      url: tilesetUrl,
      name: reality.name,
      classifiers: reality.classifiers,
      getDisplaySettings: () => RealityModelDisplaySettings.defaults,
      // Looked up at each call, so a mask that is set later is found without making a new
      // reference.
      getPlanarClipMask: () => this.displayStyle.settings.planarClipMasks.get(reality.id),
    });
  }

  /**
   * Leaves models out of the picture, or shows them again, all without ids. Without `deactivated`, each changes over.
   * "animated" are those whose parts an animation moves, "section" those that it cuts, "primary" the first references of
   * models, which are also those at index 0.
   */
  setTileTreeReferencesDeactivated(
    modelIds: Id64Arg | undefined,
    deactivated: boolean | undefined,
    which: TileTreeReferenceKind | readonly number[],
  ): void {
    this.forEachModel(({ id }) => {
      // Only loaded models of the selector get this far; other ids in `modelIds` have no effect.
      if ((modelIds !== undefined && !Id64.has(modelIds, id)) || !this.isReferenceOfKind(id, which)) return;
      // With `deactivated` undefined, each model is decided by its own state: if A is left out and
      // B is shown, A comes back and B goes.
      if (deactivated ?? !this.deactivatedModels.has(id)) this.deactivatedModels.add(id);
      else this.deactivatedModels.delete(id);
    });
  }

  /** A model has one reference, which draws also what moves or is cut. */
  private isReferenceOfKind(modelId: Id64String, which: TileTreeReferenceKind | readonly number[]): boolean {
    // Without a schedule script, or without an entry for the model, this is undefined, and the
    // model is neither "animated" nor "section".
    const timeline = this.scheduleScript?.find(modelId);
    switch (which) {
      case "all":
      case "primary":
        return true;
      case "animated":
        return timeline !== undefined && (timeline.containsTransform || timeline.transform !== undefined);
      case "section":
        return timeline?.containsModelClipping === true;
      default:
        // The single reference has index 0, so [0, 2] matches each model and [1, 2] matches none.
        return which.includes(0);
    }
  }

  protected override isDeactivated(reference: TileTreeReference): boolean {
    if (this.deactivatedModels.size === 0) return false;
    // Compared by identity with the current map, so a reference that belongs to no model here is
    // never deactivated.
    for (const id of this.deactivatedModels) if (this.treeRefs?.get(id) === reference) return true;
    return false;
  }

  override getViewedExtents(): Range3d {
    // A copy, since `unionFitRange` enlarges the range it is given and the project's own extents
    // must stay as they are.
    const extents = this.varnix.projectExtents.clone();
    // Models may reach beyond the extents of the project.
    for (const reference of this.getTileTreeRefs()) reference.unionFitRange(extents);
    return extents;
  }

  protected override computeModelFitRange(): Range3d {
    return leaveOutStrays(super.computeModelFitRange(), this.varnix);
  }

  // Viewports

  override attachToViewport(viewport: AttachedViewport): void {
    super.attachToViewport(viewport);
    this.registerModelSelectorListeners();
  }

  override detachFromViewport(): void {
    super.detachFromViewport();
    this.unregisterModelSelectorListeners();
  }

  private registerModelSelectorListeners(): void {
    // Makes a repeated call harmless: there is never more than one set of listeners.
    this.unregisterModelSelectorListeners();
    // The selector may have changed while nothing was listening, so the references can't be relied
    // on after attaching.
    this.markModelSelectorChanged();
    const update = () => {
      this.markModelSelectorChanged();
      this.onViewedModelsChanged.raiseEvent();
    };
    // Bound to the id set of the present selector, which is why the `modelSelector` setter has to
    // register again.
    const removers = [
      this.selectorOfModels.models.addChangeListener(update),
      this.varnix.models.onLoadedChanged.addListener((modelIds) => {
        // A model that is loaded after it was selected gets its reference this way; changes to
        // models that aren't viewed raise no event.
        if (modelIds.some((id) => this.viewsModel(id))) update();
      }),
    ];
    this.removeModelListener = () => {
      for (const remove of removers) remove();
    };
  }

  private unregisterModelSelectorListeners(): void {
    this.removeModelListener?.();
    this.removeModelListener = undefined;
  }
}
