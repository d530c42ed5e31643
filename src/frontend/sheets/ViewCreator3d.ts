import type { Environment } from "#common/display/Environment.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { leaveOutStrays } from "#frontend/view/leaveOutStrays.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { copyViewProps, finishView, type ViewCreatorOptions } from "./viewCreation.ts";

export interface ViewCreator3dOptions extends ViewCreatorOptions {
  /** From above and the front left unless given. */
  readonly standardViewId?: StandardViewId;
  readonly cameraOn?: boolean;
  readonly skyboxOn?: boolean;
}

/** Makes views of a model's space, for when there is no saved view to open. */
export class ViewCreator3d {
  private readonly varnix: VarnixConnection;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
  }

  /**
   * Returns a loaded view that shows everything in space, or some models. If the model has a default view, the new one
   * has its style, its categories and, without `modelIds`, its models.
   */
  async createDefaultView(options: ViewCreator3dOptions = {}, modelIds?: Id64Arg): Promise<SpatialViewState> {
    const view = (await this.createFromSeed()) ?? (await this.createOfEverything());
    if (modelIds !== undefined) {
      const { models } = view.modelSelector;
      models.clear();
      models.addAll(Id64.iterable(modelIds));
    }
    await finishView(view, options);
    if (options.skyboxOn !== undefined) {
      const style = view.getDisplayStyle3d();
      const environment: Environment = style.environment;
      style.environment = environment.withDisplay({ sky: options.skyboxOn });
    }
    const range = Range3d.createNull();
    for (const extents of await this.varnix.models.queryModelRanges(view.modelSelector.models))
      range.extendRange(Range3d.fromJSON(extents));
    view.turnCameraOff();
    view.setRotation(StandardView.getStandardRotation(options.standardViewId ?? StandardViewId.Iso));
    view.lookAtVolume(range.isNull ? this.varnix.projectExtents : leaveOutStrays(range, this.varnix), options.vpAspect);
    if (options.cameraOn) view.turnCameraOn();
    return view;
  }

  private async createFromSeed(): Promise<SpatialViewState | undefined> {
    const seedId = await this.getDefaultViewId();
    if (seedId === undefined) return undefined;
    try {
      const seed = await this.varnix.views.load(seedId);
      return seed.isSpatialView() ? SpatialViewState.createFromProps(copyViewProps(seed), this.varnix) : undefined;
    } catch (error) {
      if (!this.varnix.isOpen) throw error;
      // Without a view that is damaged there is still everything to see.
      UnexpectedErrors.handle(error);
      return undefined;
    }
  }

  private async getDefaultViewId(): Promise<Id64String | undefined> {
    const { varnix } = this;
    const defaultId = await varnix.views.queryDefaultViewId();
    // The default view may have been deleted.
    if (Id64.isValid(defaultId) && (await varnix.elements.loadProps(defaultId))) return defaultId;
    const [first] = await varnix.views.getViewList({ limit: 1, from: SpatialViewState.classFullName });
    return first?.id;
  }

  private async createOfEverything(): Promise<SpatialViewState> {
    const { varnix } = this;
    const view = SpatialViewState.createBlank(varnix, { x: 0, y: 0, z: 0 }, { x: 1, y: 1, z: 1 });
    if (varnix.isBlank) return view;
    const [models, usedSubCategories] = await Promise.all([
      varnix.models.queryProps({ from: "FundoCore.GeometricModel3d" }),
      varnix.read.queryAllUsedSpatialSubCategories(varnix.getRpcProps()),
    ]);
    view.modelSelector.addModels(models.flatMap(({ id }) => id ?? []));
    view.categorySelector.addCategories(usedSubCategories.map(({ parentId }) => parentId));
    return view;
  }
}
