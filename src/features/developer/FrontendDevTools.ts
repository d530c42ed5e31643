import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { effectTools } from "./effects/effectTools.ts";
import { inspectTools } from "./inspect/inspectTools.ts";
import { developerTexts } from "./keyin/developerTexts.ts";
import { layerTools } from "./layers/layerTools.ts";
import { maskTools } from "./masks/maskTools.ts";
import { viewTools } from "./view/viewTools.ts";

const toolClasses = [viewTools, effectTools, maskTools, layerTools, inspectTools].flat();

/** Key-ins for those who develop apps or the renderer. */
export const FrontendDevTools = {
  /** Registers the tools, and loads their texts. */
  async initialize(): Promise<void> {
    for (const toolClass of toolClasses) ToolServices.tools.register(toolClass, developerTexts.namespace);
    await developerTexts.initialize(ToolServices.localization);
  },
};
