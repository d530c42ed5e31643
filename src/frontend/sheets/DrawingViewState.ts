/*
 * Shows a drawing and, while a static switch is on, the view it is a section of as a single
 * attachment. Hydration (through postload) and a change of model both run loadSection, which fills
 * the section field, and attachmentInfos hands that field to the base class. A clone takes a copy
 * of the loaded section along, so it doesn't have to load it again.
 */
import type { CategorySelectorProps, ViewDefinition2dProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { HydrateViewStateResponse } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { DisplayStyle2dState } from "#frontend/view/DisplayStyleState.ts";
import { CategorySelectorState } from "#frontend/view/selectors.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { AttachingViewState } from "./AttachingViewState.ts";
import { loadSection } from "./loadSection.ts";
import type { ViewAttachmentInfo } from "./ViewAttachmentList.ts";

/** A view of a drawing. */
export class DrawingViewState extends AttachingViewState {
  static override readonly className = "DrawingViewDefinition";

  /** Leaves all drawings empty, to see what lies behind them. Call `invalidateScene` of the viewports after a change. */
  static hideDrawingGraphics = false;

  /**
   * Shows behind section drawings what they are sections of. For a view that is open already, call `changeViewedModel`
   * with its model after a change.
   */
  static alwaysDisplaySpatialView = false;

  private section: ViewAttachmentInfo | undefined;

  constructor(
    props: ViewDefinition2dProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | DrawingViewState,
    displayStyle: DisplayStyle2dState,
    modelExtents: Range3d,
  ) {
    super(props, varnix, categories, displayStyle, modelExtents);
  }

  static createFromProps(props: ViewStateProps, varnix: VarnixConnection): DrawingViewState {
    return new DrawingViewState(
      props.viewDefinitionProps,
      varnix,
      new CategorySelectorState(props.categorySelectorProps as CategorySelectorProps, varnix),
      new DisplayStyle2dState(props.displayStyleProps, varnix),
      Range3d.fromJSON(props.modelExtents),
    );
  }

  override clone(varnix: VarnixConnection = this.varnix): DrawingViewState {
    const style = this.displayStyle as DisplayStyle2dState;
    const view = new DrawingViewState(this.toJSON(), varnix, this, style, this.modelExtents.clone());
    const { section } = this;
    // The constructor takes no section, so it is set afterwards. The attached view is cloned as
    // well, because two drawings that shared one view state would see each other's changes to it.
    view.section = section && { ...section, attachedView: section.attachedView.clone(varnix) };
    return view;
  }

  override isDrawingView(): this is DrawingViewState {
    return true;
  }

  protected override async postload(response: HydrateViewStateResponse): Promise<void> {
    // The two can run side by side, as loadSection uses only the base model's id and the
    // connection. It catches its own loading errors, so a missing section doesn't make the
    // hydration fail.
    await Promise.all([super.postload(response), this.loadSection()]);
  }

  override async changeViewedModel(modelId: Id64String): Promise<void> {
    await super.changeViewedModel(modelId);
    // Must follow the base class's switch, since loadSection reads baseModelId and could otherwise
    // fetch the section of the previous drawing. The notification comes last, when the section
    // field has its new value.
    await this.loadSection();
    this.onAttachmentsChanged();
  }

  private async loadSection(): Promise<void> {
    // Cleared before anything else, so that the section of an earlier model is gone even if the
    // switch is off or loading fails.
    this.section = undefined;
    if (!DrawingViewState.alwaysDisplaySpatialView) return;
    try {
      this.section = await loadSection(this.baseModelId, this.varnix);
    } catch (error) {
      // The drawing can be shown without it.
      Logger.logError(FrontendLoggerCategory.ViewState, error);
    }
  }

  protected override get attachmentInfos(): readonly ViewAttachmentInfo[] {
    return this.section ? [this.section] : [];
  }

  override getModelTreeRefs(): TileTreeReference[] {
    return DrawingViewState.hideDrawingGraphics ? [] : super.getModelTreeRefs();
  }
}
