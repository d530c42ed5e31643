import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { keepPicture } from "#product/home/pictures.ts";
import { followLastView } from "./lastView.ts";
import { leaveDeletedDrawings } from "./leaveDeletedDrawings.ts";

/** After this time, the view that people come to has taken the place of the first one. In milliseconds. */
const pictureDelay = 3000;

/** Loads what a screen shows that people haven't been to; `undefined` to go on with the view that they come from. */
export type LoadFirstView = (viewport: ScreenViewport) => Promise<ViewState | undefined>;

interface ShownScreen {
  readonly id: string;
  readonly loadFirst: LoadFirstView | undefined;
  /** The view that people come from, while the screen's first one is being loaded. */
  viewBefore?: ViewState;
}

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
  private shown: ShownScreen | undefined;
  private stopFollowing: (() => void) | undefined;

  constructor() {
    this.element.className = "main-view";
    this.parking.hidden = true;
    this.parking.append(this.element);
  }

  /** Forgets what the screens have shown: the viewport is that of another model, or gone. */
  readonly setViewport = (viewport: ScreenViewport | null): void => {
    this.stopFollowing?.();
    this.viewport = viewport ?? undefined;
    this.stopFollowing = viewport ? followLastView(viewport) : undefined;
    if (viewport) {
      leaveDeletedDrawings(viewport);
      this.keepPicture(viewport).catch(UnexpectedErrors.handle);
    }
    this.lastViews.clear();
    this.restoreView();
  };

  /** What is shown; `undefined` while no model is. */
  get view(): ViewState | undefined {
    return this.viewport?.hasView ? this.viewport.view : undefined;
  }

  /** Makes this the view that tools work in. */
  readonly select = (): void => {
    if (this.viewport) VarnixApp.viewManager.setSelectedView(this.viewport).catch(UnexpectedErrors.handle);
  };

  /** Moves into a screen. Returns what leaves it again. */
  enter(place: HTMLElement, id: string, loadFirst?: LoadFirstView): () => void {
    const screen: ShownScreen = { id, loadFirst };
    this.shown = screen;
    this.moveTo(place);
    this.restoreView();
    return () => {
      const { viewport } = this;
      if (viewport && !viewport.isDisposed && viewport.view !== screen.viewBefore)
        this.lastViews.set(id, viewport.view);
      if (this.element.parentElement !== place) return;
      this.shown = undefined;
      this.moveTo(this.parking);
    };
  }

  /** Makes a picture for the home screen once people have the model before them. */
  private async keepPicture(viewport: ScreenViewport): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, pictureDelay));
    if (!viewport.isDisposed) await keepPicture(viewport);
  }

  private restoreView(): void {
    const { viewport, shown } = this;
    if (!viewport || !shown) return;
    const last = this.lastViews.get(shown.id);
    if (last) viewport.changeView(last, { animateFrustumChange: false });
    else this.showFirstView(viewport, shown).catch(UnexpectedErrors.handle);
  }

  private async showFirstView(viewport: ScreenViewport, screen: ShownScreen): Promise<void> {
    if (!screen.loadFirst) return;
    const before = viewport.view;
    screen.viewBefore = before;
    try {
      const view = await screen.loadFirst(viewport);
      // People may have chosen another view or screen meanwhile.
      if (view && this.shown === screen && !viewport.isDisposed && viewport.view === before) viewport.changeView(view);
    } finally {
      screen.viewBefore = undefined;
    }
  }

  private moveTo(place: HTMLElement): void {
    // This keeps the focus, but goes only from one place of the document to another.
    if (this.element.isConnected && place.isConnected) place.moveBefore(this.element, null);
    else place.append(this.element);
  }
}
