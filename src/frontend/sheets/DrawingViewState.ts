import type { CategorySelectorProps, ViewDefinition2dProps, ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { DisplayStyle2dState } from "#frontend/view/DisplayStyleState.ts";
import { CategorySelectorState } from "#frontend/view/selectors.ts";
import { ViewState2d } from "#frontend/view/ViewState2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";

/** A view of a drawing. */
export class DrawingViewState extends ViewState2d {
  static override readonly className = "DrawingViewDefinition";

  /** Leaves all drawings empty, to see what lies behind them. Call `invalidateScene` of the viewports after a change. */
  static hideDrawingGraphics = false;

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
    const { displayStyle, modelExtents } = this;
    return new DrawingViewState(this.toJSON(), varnix, this, displayStyle as DisplayStyle2dState, modelExtents.clone());
  }

  override isDrawingView(): this is DrawingViewState {
    return true;
  }

  override getModelTreeRefs(): TileTreeReference[] {
    return DrawingViewState.hideDrawingGraphics ? [] : super.getModelTreeRefs();
  }
}
