/*
 * Gives key-ins access to the debug controls of rendering, to antialiasing and to a report on
 * WebGL support. Two abstract classes find the control, of the render system or of the selected
 * view's target, and call `execute` only when there is one. Since `run` takes no arguments there,
 * `parseAndRun` of a subclass first stores the parsed value in a field that `execute` then reads.
 * After a change the scene or the render plan is invalidated, so that the change becomes visible.
 */
import { parseInteger, parseToggle } from "#features/developer/keyin/arguments.ts";
import { tell, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import {
  PrimitiveVisibility,
  type RenderSystemDebugControl,
  type RenderTargetDebugControl,
} from "#frontend/render/DebugControls.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { showText } from "./showText.ts";

/** Uses the switches of the render system. Does nothing where nothing is drawn. */
export abstract class RenderSystemDebugControlTool extends Tool {
  protected abstract execute(control: RenderSystemDebugControl): void;

  override async run(): Promise<boolean> {
    // `hasRenderSystem` is asked first, so `renderSystem` isn't touched where there is none.
    const control = AppServices.hasRenderSystem ? AppServices.renderSystem.debugControl : undefined;
    if (control) this.execute(control);
    return true;
  }
}

export class CompileShadersTool extends RenderSystemDebugControlTool {
  static override readonly toolId = "CompileShaders";

  protected override execute(control: RenderSystemDebugControl): void {
    if (control.compileAllShaders()) tell(translate("messages.shadersCompiled"));
    else tellError(translate("messages.shadersFailed"));
  }
}

export class ToggleDPIForLODTool extends RenderSystemDebugControlTool {
  static override readonly toolId = "ToggleDPIForLOD";
  static override readonly maxArgs = 1;
  /**
   * Undefined asks for the other way round, and is also what a direct `run` without parsing finds.
   */
  private enable?: boolean;

  protected override execute(control: RenderSystemDebugControl): void {
    // With no word given and the switch at true, `enable` is undefined and the switch becomes
    // false; "off" gives false whatever it was, as `??` passes over undefined but not false.
    control.dpiAwareLOD = this.enable ?? !control.dpiAwareLOD;
    AppServices.viewManager.invalidateViewportScenes();
  }

  override async parseAndRun(argument?: string): Promise<boolean> {
    const enable = parseToggle(argument);
    // A word that can't be read as a toggle changes nothing, but the key-in still counts as
    // handled.
    if (typeof enable === "string") return true;
    this.enable = enable;
    return this.run();
  }
}

/** Uses the switches of the selected view's target. */
export abstract class RenderTargetDebugControlTool extends Tool {
  protected abstract execute(control: RenderTargetDebugControl, viewport: ScreenViewport): void;

  override async run(): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    const control = selectedView?.target.debugControl;
    if (selectedView && control) this.execute(control, selectedView);
    return true;
  }
}

/** Changes one switch, by "on", "off" or nothing for the other way round. */
export abstract class RenderTargetDebugControlToggleTool extends RenderTargetDebugControlTool {
  static override readonly maxArgs = 1;
  /**
   * Names the property of the control that `execute` flips. The field of a subclass is set only
   * after the constructor of this class, so it must not be read there.
   */
  protected abstract readonly aspect: "drawForReadPixels" | "displayNormalMaps";
  private enable?: boolean;

  protected override execute(control: RenderTargetDebugControl, viewport: ScreenViewport): void {
    control[this.aspect] = this.enable ?? !control[this.aspect];
    viewport.invalidateRenderPlan();
  }

  override async parseAndRun(argument?: string): Promise<boolean> {
    const enable = parseToggle(argument);
    if (typeof enable === "string") return true;
    this.enable = enable;
    return this.run();
  }
}

export class ToggleReadPixelsTool extends RenderTargetDebugControlToggleTool {
  static override readonly toolId = "ToggleReadPixels";
  protected override readonly aspect = "drawForReadPixels";
}

export class ToggleNormalMapsTool extends RenderTargetDebugControlToggleTool {
  static override readonly toolId = "ToggleNormalMaps";
  protected override readonly aspect = "displayNormalMaps";
}

/**
 * The keys must be in lower case, because words are lowered before the lookup.
 */
const visibilities: ReadonlyMap<string, PrimitiveVisibility> = new Map([
  ["instanced", PrimitiveVisibility.Instanced],
  ["batched", PrimitiveVisibility.Uninstanced],
  ["all", PrimitiveVisibility.All],
]);

export class TogglePrimitiveVisibilityTool extends RenderTargetDebugControlTool {
  static override readonly toolId = "TogglePrimitiveVisibility";
  static override readonly maxArgs = 1;
  private visibility: PrimitiveVisibility = PrimitiveVisibility.All;

  protected override execute(control: RenderTargetDebugControl, viewport: ScreenViewport): void {
    control.primitiveVisibility = this.visibility;
    viewport.invalidateScene();
  }

  /**
   * Without a word everything is shown again. An unknown word leaves the visibility as it is, and
   * `execute` isn't reached.
   */
  override async parseAndRun(word = "all"): Promise<boolean> {
    const visibility = visibilities.get(word.toLowerCase());
    if (visibility === undefined) return true;
    this.visibility = visibility;
    return this.run();
  }
}

export class SetAASamplesTool extends Tool {
  static override readonly toolId = "SetAASamples";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 2;

  override async run(samples: number, isForAllViews = false): Promise<boolean> {
    const { viewManager } = AppServices;
    // Without "all" only the selected view changes, and nothing does if there is none.
    if (isForAllViews) viewManager.setAntialiasingAllViews(samples);
    else if (viewManager.selectedView) viewManager.selectedView.antialiasSamples = samples;
    return true;
  }

  override async parseAndRun(number: string, which?: string): Promise<boolean> {
    const samples = parseInteger(number);
    // Text that isn't an integer gives false, so the key-in is reported as not done. "4 ALL" sets
    // 4 samples in all views, as the case of the second word doesn't matter.
    return samples !== undefined && this.run(samples, which?.toLowerCase() === "all");
  }
}

/**
 * The order matters, because the numeric status is the index: 0 reads "OK" and 4 "Failed to Create
 * Context". A status beyond the list is reported as "UNKNOWN".
 */
const compatibilities = [
  "OK",
  "Missing Optional Features",
  "Major Performance Caveat",
  "Missing Required Features",
  "Failed to Create Context",
];

export class ReportWebGLCompatibilityTool extends Tool {
  static override readonly toolId = "ReportWebGLCompatibility";

  override async run(): Promise<boolean> {
    const info = VarnixApp.queryRenderCompatibility();
    const status = compatibilities[info.status] ?? "UNKNOWN";
    await showText(`Compatibility: ${status}\n${JSON.stringify(info, undefined, 2)}`);
    return true;
  }
}
