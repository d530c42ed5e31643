import type { ViewFlagName } from "#common/render/ViewFlags.ts";

/** The switches that people have in addition to the looks. "skybox" is no flag of the view, but of its environment. */
export const ViewFlagNames = {
  VisibleEdges: "visibleEdges",
  HiddenEdges: "hiddenEdges",
  AmbientOcclusion: "ambientOcclusion",
  Shadows: "shadows",
  AcsTriad: "acsTriad",
  Constructions: "constructions",
  Skybox: "skybox",
  LineWeight: "weights",
  Fill: "fill",
} as const satisfies Record<string, ViewFlagName | "skybox">;
export type ViewFlagNames = (typeof ViewFlagNames)[keyof typeof ViewFlagNames];
