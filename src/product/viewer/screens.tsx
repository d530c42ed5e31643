import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { createStandardBars } from "#ui/framework/frontstage/FrontstageUtilities.tsx";
import { ContentGroup } from "#ui/stage/content/ContentGroup.ts";
import { StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
import type { FrontstageConfig } from "#ui/stage/frontstage/FrontstageConfig.ts";
import type { ShowFirstView } from "./MainView.ts";
import { MainViewPlace } from "./MainViewContext.tsx";
import { SecondView } from "./SecondView.tsx";
import { isDrawing, loadSavedView } from "./savedViews.ts";

export const reviewScreenId = "lumaro:review";
export const coordinateScreenId = "lumaro:coordinate";
export const drawingsScreenId = "lumaro:drawings";

const panels = {
  leftPanel: { size: 288, minSize: 180 },
  rightPanel: { size: 320, minSize: 180 },
  topPanel: {},
  bottomPanel: {},
} as const;

/** Describes a screen that shows the model in one view. */
export function createModelScreen(id: string, showFirst?: ShowFirstView): FrontstageConfig {
  return {
    id,
    version: 1,
    ...panels,
    ...createStandardBars({ id }),
    contentGroup: new ContentGroup({
      id,
      layout: StandardContentLayouts.singleView,
      contents: [{ id: "view", classId: "", content: <MainViewPlace screenId={id} showFirst={showFirst} /> }],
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
        { id: "view", classId: "", content: <MainViewPlace screenId={coordinateScreenId} showFirst={showSpace} /> },
        { id: "second", classId: "", content: <SecondView /> },
      ],
    }),
  },
  createModelScreen(drawingsScreenId, showDrawing),
];

/** Looks into space, unless the view does already. */
function showSpace(viewport: ScreenViewport): void {
  if (viewport.view.is2d()) showKind(viewport, false).catch(reportFailure);
}

function showDrawing(viewport: ScreenViewport): void {
  if (!viewport.view.is2d()) showKind(viewport, true).catch(reportFailure);
}

async function showKind(viewport: ScreenViewport, wantsDrawing: boolean): Promise<void> {
  const before = viewport.view;
  const view = await loadSavedView(viewport.varnix, (spec) => isDrawing(spec) === wantsDrawing);
  // People may have chosen another one meanwhile.
  if (view && !viewport.isDisposed && viewport.view === before) viewport.changeView(view);
}
