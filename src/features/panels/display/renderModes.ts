import type { DisplayStyle3dSettingsProps } from "#common/display/DisplayStyleSettingsProps.ts";
import { MonochromeMode } from "#common/render/MonochromeMode.ts";
import type { ViewFlagProps } from "#common/render/ViewFlags.ts";
import { RenderMode } from "#common/render/ViewFlags.ts";

/** The looks that people can give a view with one click. */
export const ViewDisplayRenderModes = {
  Wireframe: "Wireframe",
  LineDrawing: "LineDrawing",
  SolidFill: "SolidFill",
  Shaded: "Shaded",
  Modeling: "Modeling",
  Chalk: "Chalk",
  Realistic: "Realistic",
  Illustration: "Illustration",
} as const;
export type ViewDisplayRenderModes = (typeof ViewDisplayRenderModes)[keyof typeof ViewDisplayRenderModes];

export interface RenderModeEntry extends DisplayStyle3dSettingsProps {
  readonly name: ViewDisplayRenderModes;
  viewflags: ViewFlagProps;
}

/** What each look decides. Other switches stay as people have set them. */
const plain = {
  renderMode: RenderMode.SmoothShade,
  visEdges: false,
  hidEdges: false,
  ambientOcclusion: false,
  shadows: false,
  monochrome: false,
} satisfies ViewFlagProps;

/**
 * From plain looks to rich ones: a view counts as having the first look that has nothing switched off which the view
 * shows.
 */
export const displayStyleFieldArray: readonly RenderModeEntry[] = [
  { name: "Wireframe", viewflags: { ...plain, renderMode: RenderMode.Wireframe } },
  { name: "LineDrawing", viewflags: { ...plain, renderMode: RenderMode.HiddenLine, visEdges: true } },
  { name: "SolidFill", viewflags: { ...plain, renderMode: RenderMode.SolidFill, visEdges: true } },
  { name: "Shaded", viewflags: plain, lights: {} },
  { name: "Modeling", viewflags: { ...plain, visEdges: true } },
  {
    name: "Chalk",
    viewflags: { ...plain, visEdges: true, monochrome: true },
    monochromeColor: 0xffffff,
    monochromeMode: MonochromeMode.Flat,
  },
  { name: "Realistic", viewflags: { ...plain, ambientOcclusion: true, shadows: true }, ao: {}, lights: {} },
  {
    name: "Illustration",
    viewflags: { ...plain, visEdges: true, ambientOcclusion: true, shadows: true },
    ao: {},
    lights: {},
  },
];

const improvedModes: ReadonlySet<string> = new Set([ViewDisplayRenderModes.Modeling, ViewDisplayRenderModes.Chalk]);

/** Lights surfaces softly from all sides, so that their edges count. */
export function getLightingImprovements(entry: RenderModeEntry): void {
  entry.viewflags = { ...entry.viewflags, renderMode: RenderMode.SmoothShade, ambientOcclusion: true };
  entry.ao = {};
  entry.lights = {
    solar: { direction: [-0.10743468195348334, 0.5043510104611042, -0.8567892665996798], intensity: 0 },
    ambient: { intensity: 0.55 },
    portrait: { intensity: 0.8 },
    specularIntensity: 0,
  };
}

/** Returns the settings of a look, with the lights that belong to it. */
export function getModeSettings(entry: RenderModeEntry): DisplayStyle3dSettingsProps {
  const { name, ...settings } = entry;
  if (!improvedModes.has(name)) return settings;
  const improved = { ...entry };
  getLightingImprovements(improved);
  const { name: _, ...improvedSettings } = improved;
  return improvedSettings;
}
