import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { toggleFullScreen } from "#product/page/toggleFullScreen.ts";
import { text } from "#product/texts.ts";
import { OpenSettingsTool } from "#ui/framework/settings/OpenSettingsTool.ts";
import { SvgProcess, SvgWindowMaximize } from "#ui/kit/icons/icons.tsx";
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
      iconNode: <SvgProcess />,
      execute: () => VarnixApp.uiAdmin.showKeyinPalette(),
    },
    {
      id: "lumaro:fullScreen",
      groupPriority: 10,
      itemPriority: 20,
      label: text("fullScreen"),
      iconNode: <SvgWindowMaximize />,
      execute: () => toggleFullScreen().catch(reportFailure),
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
