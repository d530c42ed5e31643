// What apps in the page import from "@lumaro/developer": the key-ins for developers, and what makes others like them.

export { ParticleDecorator, toggleParticles } from "#features/developer/effects/ParticleDecorator.ts";
export { Particle, ParticleEmitter } from "#features/developer/effects/ParticleEmitter.ts";
export { SnowDecorator } from "#features/developer/effects/particleTools.ts";
export { FrontendDevTools } from "#features/developer/FrontendDevTools.ts";
export { AddEffectTool, refreshViewportsForEffect } from "#features/developer/keyin/AddEffectTool.ts";
export {
  type KeyinArguments,
  parseArgs,
  parseBoolean,
  parseToggle,
} from "#features/developer/keyin/arguments.ts";
export { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
export { DisplayStyleTool } from "#features/developer/keyin/DisplayStyleTool.ts";
export { type MaskLook, PlanarMaskBaseTool } from "#features/developer/keyin/PlanarMaskBaseTool.ts";
export { ViewportToggleTool } from "#features/developer/keyin/ViewportToggleTool.ts";
export { EmphasizeElementsTool } from "#features/developer/view/emphasisTools.ts";
export { reverseTimeline } from "#features/developer/view/SetScheduleScriptTool.ts";
