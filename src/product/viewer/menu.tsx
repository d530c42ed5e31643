/*
 * Puts four entries into the application's menu through an items provider: the palette of
 * commands, full screen, the project location and the settings. Each entry carries its own action,
 * and the last two start a registered tool by its id and take their labels from that tool's class.
 * Failures of the asynchronous actions end in reportFailure.
 */
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { ProjectLocationTool } from "#frontend/geolocation/ProjectLocationTool.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { toggleFullScreen } from "#product/page/toggleFullScreen.ts";
import { text } from "#product/texts.ts";
import { createViewCondition, is2dViewActive } from "#ui/bars/tools/viewConditions.ts";
import { OpenSettingsTool } from "#ui/framework/settings/OpenSettingsTool.ts";
import { SvgConsole, SvgLocation, SvgWindowMaximize } from "#ui/kit/icons/icons.tsx";
import type { UiItemsProvider } from "#ui/stage/items/UiItemsProvider.ts";

/** What the application's menu has while a model is open. */
export const workspaceMenu: UiItemsProvider = {
  id: "lumaro:menu",
  getBackstageItems: () => [
    {
      id: "lumaro:commands",
      groupPriority: 10,
      itemPriority: 10,
      label: text("findCommand"),
      iconNode: <SvgConsole />,
      execute: () => VarnixApp.uiAdmin.showKeyinPalette(),
    },
    {
      id: "lumaro:fullScreen",
      groupPriority: 10,
      itemPriority: 20,
      label: text("fullScreen"),
      iconNode: <SvgWindowMaximize />,
      // Browsers can refuse full screen, and without the catch such a refusal would be an
      // unhandled rejection.
      execute: () => toggleFullScreen().catch(reportFailure),
    },
    {
      id: "lumaro:projectLocation",
      groupPriority: 20,
      itemPriority: 10,
      label: ProjectLocationTool.flyover,
      iconNode: <SvgLocation />,
      isHidden: createViewCondition(is2dViewActive),
      // Flat views hide this entry through the condition above, so it is offered where the active
      // view is not 2d.
      execute: () => VarnixApp.tools.run(ProjectLocationTool.toolId).catch(reportFailure),
    },
    {
      id: "lumaro:settings",
      groupPriority: 90,
      itemPriority: 10,
      label: OpenSettingsTool.flyover,
      icon: OpenSettingsTool.iconSpec,
      execute: () => VarnixApp.tools.run(OpenSettingsTool.toolId).catch(reportFailure),
    },
  ],
};
