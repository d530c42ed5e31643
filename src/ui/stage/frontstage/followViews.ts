/*
 * Listens on two levels: to the view manager for another selected viewport, and to the selected
 * viewport itself for changes of its view. The second set of listeners is replaced with each
 * selection. A new selection also makes the matching content of the active frontstage the active
 * one, before its sync UI event goes out.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { InternalContentViewManager } from "#ui/stage/content/InternalContentViewManager.ts";
import { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";
import { getActiveFrontstageDef } from "./activeFrontstage.ts";

/** Tells by sync UI events of another selected viewport, and of changes of what it shows. Returns a function that ends it. */
export function followViews(): () => void {
  const { viewManager } = VarnixApp;
  let stopFollowingView = followView(viewManager.selectedView);
  const stop = viewManager.onSelectedViewportChanged.addListener(({ current }) => {
    stopFollowingView();
    stopFollowingView = followView(current);
    if (current) activateContent(current);
    uiEventDispatcher.dispatch(SyncUiEventId.ActiveViewportChanged);
  });
  return () => {
    stop();
    stopFollowingView();
  };
}

function followView(viewport: ScreenViewport | undefined): () => void {
  if (!viewport) return () => {};
  const tell = () => uiEventDispatcher.dispatch(SyncUiEventId.ViewStateChanged);
  // This listener hangs on the view and not on the viewport, so it has to move whenever the
  // viewport gets another view.
  let stopFollowingClip = viewport.view.onViewClipChanged.addListener(tell);
  // The first entry looks up `stopFollowingClip` only when it runs, because the variable is
  // reassigned below and the latest listener must go.
  const removals = [
    () => stopFollowingClip(),
    viewport.onViewChanged.addListener(tell),
    viewport.onChangeView.addListener(() => {
      stopFollowingClip();
      stopFollowingClip = viewport.view.onViewClipChanged.addListener(tell);
      tell();
    }),
    viewport.onViewUndoRedo.addListener(tell),
    viewport.onDisplayStyleChanged.addListener(tell),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}

/** The content that consists of the selected viewport is the active one. */
function activateContent(viewport: ScreenViewport): void {
  const frontstage = getActiveFrontstageDef();
  // Floating contents are searched first. If none has the viewport, the active content stays as it
  // is.
  const controls = [...(frontstage?.floatingContentControls ?? []), ...(frontstage?.contentControls ?? [])];
  const control = controls.find((other) => other.viewport === viewport);
  if (control) InternalContentViewManager.setActive(control.reactNode);
}
