import type { ElementProps } from "#common/element/ElementProps.ts";
import type {
  CategorySelectorProps,
  ModelSelectorProps,
  SpatialViewDefinitionProps,
  ViewStateProps,
} from "#common/element/ViewStateProps.ts";
import type { HydrateViewStateRequest, HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createTreeRef } from "#frontend/tiles/model/createTreeRef.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { DisplayStyle3dState } from "./DisplayStyleState.ts";
import { CategorySelectorState, ModelSelectorState } from "./selectors.ts";
import type { AttachedViewport } from "./ViewState.ts";
import { ViewState3d } from "./ViewState3d.ts";

/** A view of models in the coordinates of the project. */
export class SpatialViewState extends ViewState3d {
  static override readonly className: string = "SpatialViewDefinition";

  /** Raised while the view is attached to a viewport, when other models are shown. */
  readonly onViewedModelsChanged = new QoEvent();
  private selectorOfModels: ModelSelectorState;
  private removeModelListener: (() => void) | undefined;
  /** By model, made when the view is first drawn and again after the selector has changed. */
  private treeRefs: Map<Id64String, TileTreeReference> | undefined;

  constructor(
    props: SpatialViewDefinitionProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | SpatialViewState,
    displayStyle: DisplayStyle3dState,
    modelSelector: ModelSelectorState,
  ) {
    super(props, varnix, categories, displayStyle);
    this.selectorOfModels = categories instanceof SpatialViewState ? modelSelector.clone() : modelSelector;
  }

  static createFromProps(props: ViewStateProps, varnix: VarnixConnection): SpatialViewState {
    const { modelSelectorProps } = props;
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
    return new SpatialViewState(this.toJSON(), varnix, this, this.getDisplayStyle3d(), this.selectorOfModels);
  }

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
    const isAttached = this.isAttachedToViewport;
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

  override forEachModel(visit: (modelId: Id64String) => void): void {
    for (const id of this.selectorOfModels.models) if (this.varnix.models.getLoaded(id)?.asGeometricModel3d) visit(id);
  }

  protected override preload(request: HydrateViewStateRequest): void {
    super.preload(request);
    const missing = this.varnix.models.filterLoaded(this.selectorOfModels.models);
    if (missing) request.modelIds = [...missing];
  }

  protected override async postload(response: HydrateViewStateResponse): Promise<void> {
    await Promise.all([
      super.postload(response),
      this.varnix.models.updateLoadedWithModelProps(response.modelProps ?? []),
    ]);
  }

  /** Has the view make the references to its models' tile trees anew when it is next drawn. */
  markModelSelectorChanged(): void {
    this.isSelectorChanged = true;
  }

  private isSelectorChanged = true;

  override getModelTreeRefs(): Iterable<TileTreeReference> {
    if (this.isSelectorChanged || !this.treeRefs) {
      this.isSelectorChanged = false;
      const before = this.treeRefs;
      const treeRefs = new Map<Id64String, TileTreeReference>();
      this.treeRefs = treeRefs;
      this.forEachModel((modelId) => {
        const model = this.varnix.models.getLoaded(modelId)?.asGeometricModel3d;
        if (model) treeRefs.set(modelId, before?.get(modelId) ?? createTreeRef(this, model));
      });
    }
    return this.treeRefs.values();
  }

  override getViewedExtents(): Range3d {
    const extents = this.varnix.projectExtents.clone();
    // Models may reach beyond the extents of the project.
    for (const reference of this.getTileTreeRefs()) reference.unionFitRange(extents);
    return extents;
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
    this.unregisterModelSelectorListeners();
    this.markModelSelectorChanged();
    this.removeModelListener = this.selectorOfModels.models.addChangeListener(() => {
      this.markModelSelectorChanged();
      this.onViewedModelsChanged.raiseEvent();
    });
  }

  private unregisterModelSelectorListeners(): void {
    this.removeModelListener?.();
    this.removeModelListener = undefined;
  }
}
