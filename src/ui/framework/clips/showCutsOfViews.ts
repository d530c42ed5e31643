import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ViewClipDecoration } from "#frontend/clip/ViewClipDecoration.ts";
import { type ViewClipEventHandler, ViewClipTool } from "#frontend/clip/ViewClipTool.ts";
import { ProjectExtentsClipDecoration } from "#frontend/geolocation/ProjectExtentsClipDecoration.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

/** The handles wait until people click the outline: most come to look, not to cut. */
const handler: ViewClipEventHandler = {
  selectOnCreate: () => false,
  clearOnDeselect: () => false,
  onClearClip: () => {},
};

/** Outlines the cuts that views come with, so that people can move their sides. Returns a function that ends it. */
export function showCutsOfViews(): () => void {
  const { viewManager } = VarnixApp;
  return viewManager.onSelectedViewportChanged.addListener(({ current }) => {
    if (!current) return;
    if (!followed.has(current)) current.onChangeView.addListener(() => showCut(current));
    followed.add(current);
    const shown = [ViewClipDecoration.get(), ProjectExtentsClipDecoration.get()];
    if (shown.every((decoration) => decoration?.clipView !== current)) showCut(current);
  });
}

const followed = new WeakSet<ScreenViewport>();

function showCut(viewport: ScreenViewport): void {
  if (viewport.viewFlags.clipVolume && ViewClipTool.hasClip(viewport)) ViewClipDecoration.create(viewport, handler);
}
