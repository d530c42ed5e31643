// What `VarnixApp` starts in addition to views: tools, quantities, maps, reality models and what makes graphics of geometry.
// It loads this file while it starts to draw, as that is much code which no view waits for.

export { registerImageryFormats } from "#frontend/maps/imagery/registerImageryFormats.ts";
export { startMaps, stopMaps } from "#frontend/maps/startMaps.ts";
export { startRealityModels } from "#frontend/maps/startRealityModels.ts";
export { GraphicAssembler } from "#frontend/render/builder/GraphicAssembler.ts";
export { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
export { startQuantities } from "./startQuantities.ts";
export { startTools, stopTools } from "./startTools.ts";
