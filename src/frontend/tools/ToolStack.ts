import { QoEvent } from "#core/events/QoEvent.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { InputCollector } from "./input/InputCollector.ts";
import { CoordinateLockOverrides, type InteractiveTool } from "./input/InteractiveTool.ts";
import { PrimitiveTool } from "./input/PrimitiveTool.ts";
import type { Tool } from "./input/Tool.ts";
import { ToolServices } from "./input/ToolServices.ts";
import type { ViewTool } from "./input/ViewTool.ts";
import { SuspendedToolState } from "./SuspendedToolState.ts";

export const StartOrResume = { Start: 1, Resume: 2 } as const;
export type StartOrResume = (typeof StartOrResume)[keyof typeof StartOrResume];

export const ManipulatorToolEvent = { Start: 1, Stop: 2, Suspend: 3, Unsuspend: 4 } as const;
export type ManipulatorToolEvent = (typeof ManipulatorToolEvent)[keyof typeof ManipulatorToolEvent];

/** What the active tool has asked for. Kept while another one takes the input. */
export class ToolState {
  coordLockOvr: CoordinateLockOverrides = CoordinateLockOverrides.None;
  locateCircleOn = false;

  clone(): ToolState {
    const copy = new ToolState();
    copy.setFrom(this);
    return copy;
  }

  setFrom({ coordLockOvr, locateCircleOn }: ToolState): void {
    Object.assign(this, { coordLockOvr, locateCircleOn });
  }
}

/** The command whose steps the backend keeps open until it is finished. */
export interface EditCommandHandler {
  finishCommand(): Promise<unknown>;
}

const logCategory = `${FrontendLoggerCategory.Package}.toolAdmin`;

/**
 * The part of the tool administrator that knows which tools there are: one primitive tool, above it perhaps an input
 * collector, and above that perhaps a view tool. The topmost one takes the input; the others wait.
 */
export abstract class ToolStack {
  /** Raised when another tool takes the input. */
  readonly activeToolChanged = new QoEvent<(tool: Tool, start: StartOrResume) => void>();
  readonly manipulatorToolEvent = new QoEvent<(tool: Tool, event: ManipulatorToolEvent) => void>();
  readonly toolState = new ToolState();
  /** The tool that starts whenever another one has ended. */
  defaultToolId = "Select";
  defaultToolArgs: unknown[] = [];
  editCommandHandler: EditCommandHandler | undefined;
  /** The view in which people mark something up; view tools leave it alone. */
  markupView: ScreenViewport | undefined;
  /** Whether points go to the crossings of the grid. */
  gridLock = false;
  /** Whether snaps too belong on the plane of the auxiliary coordinate system. */
  acsPlaneSnapLock = false;
  private _primitiveTool: PrimitiveTool | undefined;
  private _inputCollector: InputCollector | undefined;
  private _viewTool: ViewTool | undefined;
  private suspendedByCollector: SuspendedToolState | undefined;
  private suspendedByViewTool: SuspendedToolState | undefined;
  private transition: Promise<void> | undefined;

  abstract setIncompatibleViewportCursor(restore: boolean): void;
  abstract updateDynamics(): void;

  get primitiveTool(): PrimitiveTool | undefined {
    return this._primitiveTool;
  }

  get inputCollector(): InputCollector | undefined {
    return this._inputCollector;
  }

  get viewTool(): ViewTool | undefined {
    return this._viewTool;
  }

  /** The tool that takes the input. */
  get activeTool(): InteractiveTool | undefined {
    return this._viewTool ?? this._inputCollector ?? this._primitiveTool;
  }

  /** Whether a tool may start. Apps override this to refuse some. */
  async onInstallTool(_tool: InteractiveTool): Promise<boolean> {
    return true;
  }

  async onPostInstallTool(tool: InteractiveTool): Promise<void> {
    await tool.onPostInstall();
  }

  protected onActiveToolChanged(tool: Tool, start: StartOrResume): void {
    this.activeToolChanged.raiseEvent(tool, start);
  }

  async onUnsuspendTool(): Promise<void> {
    const tool = this.activeTool;
    if (!tool) return;
    await tool.onUnsuspend();
    this.onActiveToolChanged(tool, StartOrResume.Resume);
  }

  setInputCollector(tool?: InputCollector): Promise<void> {
    const previous = this._inputCollector;
    this._inputCollector = tool;
    return previous?.onCleanup() ?? Promise.resolve();
  }

  setViewTool(tool?: ViewTool): Promise<void> {
    const previous = this._viewTool;
    this._viewTool = tool;
    return previous?.onCleanup() ?? Promise.resolve();
  }

  // The primitive tool

  /** Ends all tools and makes this one the primitive tool; without one there is none. */
  async startPrimitiveTool(tool?: PrimitiveTool): Promise<void> {
    await this.exitViewTool();
    await this.exitInputCollector();
    const isSameTool = this._primitiveTool !== undefined && tool?.toolId === this._primitiveTool.toolId;
    const previous = this._primitiveTool;
    if (previous) await this.setPrimitiveToolInternal(undefined);
    const { ferrix, tentativePoint, trivec, notifications } = ToolServices;
    const { viewManager } = AppServices;
    notifications.outputPrompt("");
    viewManager.endDynamicsMode();
    this.setIncompatibleViewportCursor(true);
    viewManager.invalidateDecorationsAllViews();
    this.toolState.setFrom(new ToolState());
    ferrix.onStartTool();
    tentativePoint.clear(true);
    viewManager.setViewCursor();
    trivec.onPrimitiveToolInstall(isSameTool);
    if (!tool) return;
    // Another tool may have been started while the old one was ending.
    if (this._primitiveTool) return;
    await this.setPrimitiveToolInternal(tool);
    this.onActiveToolChanged(tool, StartOrResume.Start);
  }

  /** Replaces the primitive tool. Throws what its clean-up threw, after it is gone. */
  async setPrimitiveToolInternal(tool?: PrimitiveTool, pendingFinish?: Promise<unknown>): Promise<void> {
    const previous = this._primitiveTool;
    if (!previous) {
      this._primitiveTool = tool;
      return;
    }
    let failure: Error | undefined;
    try {
      await previous.onCleanup();
    } catch (error) {
      failure = toError(error);
    }
    try {
      await (pendingFinish ?? this.editCommandHandler?.finishCommand());
    } catch (error) {
      if (failure) Logger.logError(logCategory, error);
      else failure = toError(error);
    }
    // Somebody else may have replaced it meanwhile.
    const isCurrent = this._primitiveTool === previous;
    if (isCurrent) this._primitiveTool = undefined;
    if (failure) throw failure;
    if (isCurrent) this._primitiveTool = tool;
  }

  /** Starts the tool that people go back to. */
  async startDefaultTool(): Promise<void> {
    const tool = ToolServices.tools.create(this.defaultToolId, ...this.defaultToolArgs);
    if (tool instanceof PrimitiveTool) {
      const previous = this._primitiveTool;
      // When a third tool has overtaken it, that one stays.
      if (!(await tool.run(...this.defaultToolArgs)) && this._primitiveTool === previous)
        await this.startPrimitiveTool();
      return;
    }
    await this.startPrimitiveTool();
    if (tool) throw new Error("Default tool must be a subclass of PrimitiveTool");
  }

  /** Begins the primitive tool anew, after what it works on has changed by an undo. */
  async restartPrimitiveTool(): Promise<void> {
    await this.exitViewTool();
    await this.exitInputCollector();
    await this._primitiveTool?.onRestartTool();
  }

  // The tools above it

  async startInputCollector(tool: InputCollector): Promise<void> {
    ToolServices.notifications.outputPrompt("");
    ToolServices.trivec.onInputCollectorInstall();
    if (this._inputCollector) await this.setInputCollector();
    else {
      await this.activeTool?.onSuspend();
      this.suspendedByCollector = new SuspendedToolState();
    }
    this.beginTemporaryTool();
    await this.setInputCollector(tool);
    this.onActiveToolChanged(tool, StartOrResume.Start);
  }

  async exitInputCollector(): Promise<void> {
    if (!this._inputCollector) return;
    const suspended = this.suspendedByCollector;
    this.suspendedByCollector = undefined;
    suspended?.stop();
    AppServices.viewManager.invalidateDecorationsAllViews();
    await this.setInputCollector();
    if (suspended) await this.onUnsuspendTool();
    ToolServices.trivec.onInputCollectorExit();
    this.updateDynamics();
  }

  async startViewTool(tool: ViewTool): Promise<void> {
    ToolServices.notifications.outputPrompt("");
    ToolServices.trivec.onViewToolInstall();
    if (this._viewTool) await this.setViewTool();
    else {
      await this.activeTool?.onSuspend();
      this.suspendedByViewTool = new SuspendedToolState();
    }
    this.beginTemporaryTool();
    this.toolState.coordLockOvr = CoordinateLockOverrides.All;
    this.toolState.locateCircleOn = false;
    ToolServices.ferrix.onStartTool();
    AppServices.viewManager.setViewCursor(AppServices.viewManager.crossHairCursor);
    await this.setViewTool(tool);
    this.onActiveToolChanged(tool, StartOrResume.Start);
  }

  async exitViewTool(): Promise<void> {
    if (!this._viewTool) return;
    const suspended = this.suspendedByViewTool;
    this.suspendedByViewTool = undefined;
    suspended?.stop();
    AppServices.viewManager.invalidateDecorationsAllViews();
    await this.setViewTool();
    if (suspended) await this.onUnsuspendTool();
    ToolServices.trivec.onViewToolExit();
    this.updateDynamics();
  }

  private beginTemporaryTool(): void {
    AppServices.viewManager.endDynamicsMode();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  /** Ends all tools. One call waits for the other. */
  async callOnCleanup(): Promise<void> {
    const previous = this.transition;
    const { promise, resolve } = Promise.withResolvers<void>();
    this.transition = promise;
    const finish = Promise.resolve(this.editCommandHandler?.finishCommand()).catch((error: unknown) =>
      Logger.logError(logCategory, error),
    );
    try {
      await previous;
      await this.exitViewTool();
      await this.exitInputCollector();
      if (this._primitiveTool) await this.setPrimitiveToolInternal(undefined, finish);
      else await finish;
    } catch (error) {
      Logger.logError(logCategory, error);
    } finally {
      resolve();
      if (this.transition === promise) this.transition = undefined;
    }
  }

  async onSelectedViewportChanged(previous?: ScreenViewport, current?: ScreenViewport): Promise<void> {
    ToolServices.trivec.onSelectedViewportChanged(previous, current);
    if (!current) return this.callOnCleanup();
    await this._viewTool?.onSelectedViewportChanged(previous, current);
    await this._inputCollector?.onSelectedViewportChanged(previous, current);
    await this._primitiveTool?.onSelectedViewportChanged(previous, current);
  }
}

function toError(error: unknown): Error {
  return error instanceof Error ? error : new Error(String(error));
}
