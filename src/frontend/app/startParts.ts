// What `VarnixApp` starts beside views: tools, maps and reality models. It loads this file while it starts to draw, as
// that is much code which no view waits for.

export { registerImageryFormats } from "#frontend/maps/imagery/registerImageryFormats.ts";
export { startMaps, stopMaps } from "#frontend/maps/startMaps.ts";
export { startRealityModels } from "#frontend/maps/startRealityModels.ts";
export { ToolAdmin } from "#frontend/tools/ToolAdmin.ts";
export { startTools, stopTools } from "./startTools.ts";
