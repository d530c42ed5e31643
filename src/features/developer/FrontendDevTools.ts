import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { effectTools } from "./effects/effectTools.ts";
import { inspectTools } from "./inspect/inspectTools.ts";
import { developerNamespace } from "./keyin/developerTexts.ts";
import { layerTools } from "./layers/layerTools.ts";
import { maskTools } from "./masks/maskTools.ts";
import { panelTools } from "./panels/panelTools.ts";
import { viewTools } from "./view/viewTools.ts";

const toolClasses = [viewTools, effectTools, maskTools, layerTools, inspectTools, panelTools].flat();

/** Key-ins for those who develop apps or the renderer. */
export const FrontendDevTools = {
  /** Registers the tools, and loads their texts. */
  async initialize(): Promise<void> {
    for (const toolClass of toolClasses) ToolServices.tools.register(toolClass, developerNamespace);
    await ToolServices.localization.registerNamespace(developerNamespace);
  },
};
