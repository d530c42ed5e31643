/*
 * Wraps the React navigation aids as controls that can be registered by id and created with a
 * model and viewport, and decides which id suits a view. Each constructor hands its info to the
 * base class and then sets `reactNode`, which the host renders in a square of the size that
 * `getSize` returns.
 */
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { type ConfigurableCreateInfo, NavigationAidControl } from "#ui/stage/widgets/ConfigurableUiControl.ts";
import { CubeNavigationAid } from "#ui/view/cube/CubeNavigationAid.tsx";
import { DrawingNavigationAid } from "#ui/view/drawing/DrawingNavigationAid.tsx";
import { SheetNavigationAid } from "#ui/view/sheet/SheetNavigationAid.tsx";
import { StandardRotationNavigationAid } from "./StandardRotationNavigationAid.tsx";

/**
 * What the creator of a control passes as its options. The model is required, while the viewport
 * may be absent.
 */
export interface NavigationAidOptions {
  readonly varnix: VarnixConnection;
  readonly viewport?: ScreenViewport;
}

/** The cube, for views into space. */
export class CubeNavigationAidControl extends NavigationAidControl {
  static readonly navigationAidId = "CubeNavigationAid";

  constructor(info: ConfigurableCreateInfo, options: NavigationAidOptions) {
    super(info, options);
    this.reactNode = <CubeNavigationAid varnixConnection={options.varnix} viewport={options.viewport} />;
  }

  /**
   * Wider than the 64px that the host uses for a control without a size.
   */
  override getSize(): string {
    return "96px";
  }
}

/** The small map, for drawings. */
export class DrawingNavigationAidControl extends NavigationAidControl {
  static readonly navigationAidId = "DrawingNavigationAid";

  constructor(info: ConfigurableCreateInfo, options: NavigationAidOptions) {
    super(info, options);
    this.reactNode = <DrawingNavigationAid varnixConnection={options.varnix} viewport={options.viewport} />;
  }

  override getSize(): string {
    return "96px";
  }
}

/** Leads from one sheet to another. */
export class SheetNavigationAidControl extends NavigationAidControl {
  static readonly navigationAidId = "SheetNavigationAid";

  constructor(info: ConfigurableCreateInfo, options: NavigationAidOptions) {
    super(info, options);
    // This aid gets the model alone; the viewport in the options isn't passed on.
    this.reactNode = <SheetNavigationAid varnixConnection={options.varnix} />;
  }

  override getSize(): string {
    return "96px";
  }
}

/** A menu of the sides from which the view can look. */
export class StandardRotationNavigationAidControl extends NavigationAidControl {
  static readonly navigationAidId = "StandardRotationNavigationAid";

  /**
   * The options only go to the base class, since the menu needs neither model nor viewport.
   * `findNavigationAidId` never returns this aid's id.
   */
  constructor(info: ConfigurableCreateInfo, options: unknown) {
    super(info, options);
    this.reactNode = <StandardRotationNavigationAid />;
  }
}

/** Returns the id of the aid that fits a view. */
export function findNavigationAidId(view: ViewState): string | undefined {
  // The first match wins, so a 3D view gets the cube before the other kinds are tested. A view
  // that is none of the three gives `undefined`, and the caller has to cope without an id.
  if (view.is3d()) return CubeNavigationAidControl.navigationAidId;
  if (view.isSheetView()) return SheetNavigationAidControl.navigationAidId;
  return view.isDrawingView() ? DrawingNavigationAidControl.navigationAidId : undefined;
}
