import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { InputCollector } from "#frontend/tools/input/InputCollector.ts";
import { CoordinateLockOverrides, type InteractiveTool } from "#frontend/tools/input/InteractiveTool.ts";
import { EventHandled, type QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import { type SavedState, TrivecFlags } from "./TrivecState.ts";

/** What a shortcut does with the compass, if need be after people have chosen a point. */
export abstract class TrivecShortcutImplementation {
  private _complete = false;

  /** Without an event, does what can be done at once. Returns whether the shortcut is done. */
  abstract doManipulation(event: QoButtonEvent | undefined, isMotion: boolean): boolean;

  allowShortcut(): boolean {
    return true;
  }

  /** Whether the shortcut needs a point. */
  wantAdditionalInput(): boolean {
    return true;
  }

  onInitialize(): void {}
  onProvideToolAssistance(): void {}
  doDecorate(_context: DecorateContext): void {}

  /** Returns what isn't restored of the compass of the tool that waits. */
  onComplete(): TrivecFlags {
    return TrivecFlags.SetRMatrix;
  }

  doDataButtonDown(event: QoButtonEvent): boolean {
    this._complete = this.doManipulation(event, false);
    return this._complete;
  }

  doUnsuspend(): void {
    this.onProvideToolAssistance();
  }

  doPostInstall(): void {
    this.onInitialize();
    this.onProvideToolAssistance();
  }

  doCleanup(): TrivecFlags {
    return this._complete ? this.onComplete() : 0;
  }

  /** Returns whether the shortcut needs no tool. */
  doProcessImmediate(): boolean {
    if (!this.allowShortcut()) return true;
    if (this.wantAdditionalInput()) return false;
    this.onInitialize();
    return this.doManipulation(undefined, false);
  }
}

function begin(tool: InteractiveTool, implementation: TrivecShortcutImplementation): void {
  implementation.doPostInstall();
  tool.initLocateElements(false, true, "default", CoordinateLockOverrides.None);
  implementation.doManipulation(undefined, true);
}

async function takePoint(
  tool: InteractiveTool,
  implementation: TrivecShortcutImplementation,
  event: QoButtonEvent,
): Promise<EventHandled> {
  if (implementation.doDataButtonDown(event)) {
    ToolServices.trivec.processHints();
    await tool.exitTool();
  }
  return EventHandled.No;
}

function keepChanges(implementation: TrivecShortcutImplementation, saved: SavedState): void {
  const flags = implementation.doCleanup();
  if (flags) saved.ignoreFlags = flags;
}

/** Takes the point of a shortcut while a primitive tool waits. */
export class TrivecShortcutInputCollector extends InputCollector {
  private readonly implementation: TrivecShortcutImplementation;

  constructor(implementation: TrivecShortcutImplementation) {
    super();
    this.implementation = implementation;
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    begin(this, this.implementation);
  }

  override async onCleanup(): Promise<void> {
    keepChanges(this.implementation, ToolServices.trivec.savedStateInputCollector);
    await super.onCleanup();
  }

  override async exitTool(): Promise<void> {
    await super.exitTool();
    ToolServices.trivec.requestInputFocus();
  }

  override async onUnsuspend(): Promise<void> {
    this.implementation.doUnsuspend();
  }

  override onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    return takePoint(this, this.implementation, event);
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    this.implementation.doManipulation(event, true);
  }

  override decorate(context: DecorateContext): void {
    this.implementation.doDecorate(context);
  }
}

/** Takes the point of a shortcut while an input collector waits. */
export class TrivecShortcutViewTool extends ViewTool {
  private readonly implementation: TrivecShortcutImplementation;

  constructor(implementation: TrivecShortcutImplementation) {
    super();
    this.implementation = implementation;
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    begin(this, this.implementation);
  }

  override async onCleanup(): Promise<void> {
    keepChanges(this.implementation, ToolServices.trivec.savedStateViewTool);
    await super.onCleanup();
  }

  override async exitTool(): Promise<void> {
    await super.exitTool();
    ToolServices.trivec.requestInputFocus();
  }

  override async onUnsuspend(): Promise<void> {
    this.implementation.doUnsuspend();
  }

  override onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    return takePoint(this, this.implementation, event);
  }

  override async onMouseMotion(event: QoButtonEvent): Promise<void> {
    this.implementation.doManipulation(event, true);
  }

  override decorate(context: DecorateContext): void {
    this.implementation.doDecorate(context);
  }
}

/** A command for the compass that may need a point. */
export abstract class TrivecShortcutTool extends Tool {
  protected abstract createImplementation(): TrivecShortcutImplementation;

  override async run(): Promise<boolean> {
    const implementation = this.createImplementation();
    if (implementation.doProcessImmediate()) return true;
    const { toolAdmin } = ToolServices;
    const isCollecting = toolAdmin.inputCollector !== undefined && toolAdmin.activeTool === toolAdmin.inputCollector;
    const ToolClass = isCollecting ? TrivecShortcutViewTool : TrivecShortcutInputCollector;
    return new ToolClass(implementation).run();
  }
}
