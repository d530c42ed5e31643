/*
 * Turns the compass live while the cursor moves and keeps the result once a click is accepted. If
 * the aid is enabled, `run` leads to a host tool that passes its events to `RotateAxes`. Motion
 * and clicks both go through `doManipulation`, which writes the point to the shared
 * `ToolServices.trivec` before `rotateAxesByPoint` reads it from there.
 */
import { coreToolTexts } from "#frontend/tools/input/coreToolTexts.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
import { TrivecShortcuts } from "./TrivecShortcuts.ts";
import { TrivecShortcutImplementation, TrivecShortcutTool } from "./TrivecShortcutTools.ts";

class RotateAxes extends TrivecShortcutImplementation {
  private readonly aboutCurrentZ: boolean;

  constructor(aboutCurrentZ: boolean) {
    super();
    this.aboutCurrentZ = aboutCurrentZ;
  }

  override allowShortcut(): boolean {
    return ToolServices.trivec.isEnabled;
  }

  override onProvideToolAssistance(): void {
    coreToolTexts.outputPromptByKey("Trivec.RotateAxes.Prompts.FirstPoint");
  }

  /** The tool that waits has its compass, which isn't drawn meanwhile. */
  override doDecorate(context: DecorateContext): void {
    const { trivec } = ToolServices;
    if (context.viewport === trivec.currentView) trivec.drawCompass(context);
  }

  override doManipulation(event: QoButtonEvent | undefined, isMotion: boolean): boolean {
    const { trivec } = ToolServices;
    // The host tool calls once without an event just after it is installed, when there is no point
    // to turn to yet.
    if (!event) return false;
    trivec.point.setFromPoint3d(event.point);
    const isTurned = TrivecShortcuts.rotateAxesByPoint(TentativeOrFerrix.isHot, this.aboutCurrentZ);
    event.viewport?.invalidateDecorations();
    // Motion only previews. A click at the origin gives no direction, so it returns `false` and
    // the tool goes on waiting.
    return isTurned && !isMotion;
  }
}

/** Turns the compass so that its x axis runs through a point. */
export class TrivecRotateAxesTool extends TrivecShortcutTool {
  static override toolId = "Trivec.RotateAxes";
  static override maxArgs = 1;
  protected aboutCurrentZ: boolean;

  constructor(aboutCurrentZ = true) {
    super();
    this.aboutCurrentZ = aboutCurrentZ;
  }

  protected override createImplementation(): TrivecShortcutImplementation {
    return new RotateAxes(this.aboutCurrentZ);
  }

  /** With "unlockedz", the compass may leave its plane. */
  override async parseAndRun(...args: string[]): Promise<boolean> {
    // Must come before `run`, which hands the value to the implementation. Other arguments have no
    // effect.
    if (args.some((arg) => arg.toLowerCase() === "unlockedz")) this.aboutCurrentZ = false;
    return this.run();
  }
}
