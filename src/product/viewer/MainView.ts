import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** Shows a first view in a screen that people haven't been to. */
export type ShowFirstView = (viewport: ScreenViewport) => void;

/**
 * The one viewport in which all screens show the model. It moves from screen to screen with its element, and shows in each
 * what people have last seen there.
 */
export class MainView {
  /** Takes the viewport. Its place decides its size. */
  readonly element = document.createElement("div");
  /** Keeps the element while no screen shows it. */
  readonly parking = document.createElement("div");
  private viewport: ScreenViewport | undefined;
  private readonly lastViews = new Map<string, ViewState>();
  private shown: { readonly screenId: string; readonly showFirst?: ShowFirstView } | undefined;

  constructor() {
    this.element.className = "main-view";
    this.parking.hidden = true;
    this.parking.append(this.element);
  }

  /** Forgets what the screens have shown: the viewport is that of another model, or gone. */
  readonly setViewport = (viewport: ScreenViewport | null): void => {
    this.viewport = viewport ?? undefined;
    this.lastViews.clear();
    this.restoreView();
  };

  /** Has tools work in this view. */
  readonly select = (): void => {
    if (this.viewport) VarnixApp.viewManager.setSelectedView(this.viewport).catch(UnexpectedErrors.handle);
  };

  /** Moves into a screen. Returns what leaves it again. */
  enter(place: HTMLElement, screenId: string, showFirst?: ShowFirstView): () => void {
    this.shown = { screenId, showFirst };
    this.moveTo(place);
    this.restoreView();
    return () => {
      if (this.viewport && !this.viewport.isDisposed) this.lastViews.set(screenId, this.viewport.view);
      if (this.element.parentElement !== place) return;
      this.shown = undefined;
      this.moveTo(this.parking);
    };
  }

  private restoreView(): void {
    const { viewport, shown } = this;
    if (!viewport || !shown) return;
    const last = this.lastViews.get(shown.screenId);
    if (last) viewport.changeView(last, { animateFrustumChange: false });
    else shown.showFirst?.(viewport);
  }

  private moveTo(place: HTMLElement): void {
    // This keeps the focus, but goes only from one place of the document to another.
    if (this.element.isConnected && place.isConnected) place.moveBefore(this.element, null);
    else place.append(this.element);
  }
}
