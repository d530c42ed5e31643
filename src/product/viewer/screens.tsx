/*
 * Describes the three screens of the workspace: two with a single view and one with two views side
 * by side. Each main view can be given a function that picks another view to begin with; it
 * receives the viewport and returns a view, or undefined where it has none to offer. The
 * coordinate screen uses this to get out of drawings, the drawings screen to get into them.
 */
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { createStandardBars } from "#ui/framework/frontstage/FrontstageUtilities.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import type { FrontstageConfig } from "#ui/stage/frontstage/FrontstageConfig.ts";
import { loadSpace } from "./loadSpace.ts";
import type { LoadFirstView } from "./MainView.ts";
import { MainViewPlace } from "./MainViewContext.tsx";
import { SecondView } from "./SecondView.tsx";
import { isDrawing, loadSavedView } from "./savedViews.ts";

/**
 * The workspace starts with this screen and returns to it when it is reset.
 */
export const reviewScreenId = "lumaro:review";
export const coordinateScreenId = "lumaro:coordinate";
export const drawingsScreenId = "lumaro:drawings";

/**
 * Spread into each screen, so that the side panels have the same sizes throughout.
 */
const panels = {
  leftPanel: { size: 288, minSize: 180 },
  rightPanel: { size: 320, minSize: 180 },
  topPanel: {},
  bottomPanel: {},
} as const;

/** Describes a screen that shows the model in one view. */
export function createModelScreen(id: string, loadFirst?: LoadFirstView): FrontstageConfig {
  return {
    id,
    version: 1,
    ...panels,
    ...createStandardBars({ id }),
    contentGroup: new ContentGroup({
      id,
      layout: StandardContentLayouts.singleView,
      contents: [{ id: "view", classId: "", content: <MainViewPlace screenId={id} loadFirst={loadFirst} /> }],
    }),
  };
}

/** The screens of the workspace. Their panels, tools and fields come from items providers. */
export const screens: readonly FrontstageConfig[] = [
  createModelScreen(reviewScreenId),
  {
    id: coordinateScreenId,
    version: 1,
    ...panels,
    ...createStandardBars({ id: coordinateScreenId }),
    contentGroup: new ContentGroup({
      id: coordinateScreenId,
      layout: StandardContentLayouts.twoVerticalSplit,
      contents: [
        { id: "view", classId: "", content: <MainViewPlace screenId={coordinateScreenId} loadFirst={leaveDrawing} /> },
        { id: "second", classId: "", content: <SecondView /> },
      ],
    }),
  },
  createModelScreen(drawingsScreenId, loadDrawing),
];

/** Looks into space, unless the view does already. */
async function leaveDrawing({ view, varnix, viewRect }: ScreenViewport): Promise<ViewState | undefined> {
  if (view.is3d()) return undefined;
  // The aspect of the viewport goes along for the case that a new view has to be made.
  const space = await loadSpace(varnix, { vpAspect: viewRect.aspect });
  // A model with nothing in space yields a flat view here. It is discarded, as it would only
  // replace one drawing by another.
  return space.is3d() ? space : undefined;
}

async function loadDrawing({ view, varnix }: ScreenViewport): Promise<ViewState | undefined> {
  // Sheets count as 2d too, so an open sheet stays. The result is also undefined for models
  // without a saved drawing or sheet.
  return view.is2d() ? undefined : loadSavedView(varnix, isDrawing);
}
