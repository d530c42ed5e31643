import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { DecorateContext } from "./input/DecorateContext.ts";
import type { InputCollector } from "./input/InputCollector.ts";
import { CoordinateLockOverrides, type InteractiveTool } from "./input/InteractiveTool.ts";
import { PrimitiveTool } from "./input/PrimitiveTool.ts";
import { ToolServices } from "./input/ToolServices.ts";
import type { ViewTool } from "./input/ViewTool.ts";
import { SuspendedToolState } from "./SuspendedToolState.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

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
 * The tools that there are: one primitive tool, above it perhaps an input collector, and above that perhaps a view tool.
 * The topmost one takes the input; the others wait.
 */
export class ToolStack {
  primitiveTool: PrimitiveTool | undefined;
  inputCollector: InputCollector | undefined;
  viewTool: ViewTool | undefined;
  private readonly toolAdmin: ToolAdmin;
  private suspendedByCollector: SuspendedToolState | undefined;
  private suspendedByViewTool: SuspendedToolState | undefined;
  private transition: Promise<void> | undefined;
  /** Resolves when the tools are ready for the view that is selected now. */
  viewChange = Promise.resolve();

  constructor(toolAdmin: ToolAdmin) {
    this.toolAdmin = toolAdmin;
  }

  /** The tool that takes the input. */
  get activeTool(): InteractiveTool | undefined {
    return this.viewTool ?? this.inputCollector ?? this.primitiveTool;
  }

  async onUnsuspendTool(): Promise<void> {
    const tool = this.activeTool;
    if (!tool) return;
    await tool.onUnsuspend();
    this.toolAdmin.onActiveToolChanged(tool, StartOrResume.Resume);
  }

  setInputCollector(tool?: InputCollector): Promise<void> {
    const previous = this.inputCollector;
    this.inputCollector = tool;
    return previous?.onCleanup() ?? Promise.resolve();
  }

  setViewTool(tool?: ViewTool): Promise<void> {
    const previous = this.viewTool;
    this.viewTool = tool;
    return previous?.onCleanup() ?? Promise.resolve();
  }

  // The primitive tool

  /** Ends all tools and makes this one the primitive tool; without one there is none. */
  async startPrimitiveTool(tool?: PrimitiveTool): Promise<void> {
    await this.exitViewTool();
    await this.exitInputCollector();
    const isSameTool = this.primitiveTool !== undefined && tool?.toolId === this.primitiveTool.toolId;
    const previous = this.primitiveTool;
    if (previous) await this.setPrimitiveToolInternal(undefined);
    const { ferrix, tentativePoint, trivec, notifications } = ToolServices;
    const { viewManager } = AppServices;
    notifications.outputPrompt("");
    viewManager.endDynamicsMode();
    this.toolAdmin.setIncompatibleViewportCursor(true);
    viewManager.invalidateDecorationsAllViews();
    this.toolAdmin.toolState.setFrom(new ToolState());
    ferrix.onStartTool();
    tentativePoint.clear(true);
    viewManager.setViewCursor();
    trivec.onPrimitiveToolInstall(isSameTool);
    if (!tool) return;
    // Another tool may have been started while the old one was ending.
    if (this.primitiveTool) return;
    await this.setPrimitiveToolInternal(tool);
    this.toolAdmin.onActiveToolChanged(tool, StartOrResume.Start);
  }

  /** Replaces the primitive tool. Throws what its clean-up threw, after it is gone. */
  async setPrimitiveToolInternal(tool?: PrimitiveTool, pendingFinish?: Promise<unknown>): Promise<void> {
    const previous = this.primitiveTool;
    if (!previous) {
      this.primitiveTool = tool;
      return;
    }
    let failure: Error | undefined;
    try {
      await previous.onCleanup();
    } catch (error) {
      failure = toError(error);
    }
    try {
      await (pendingFinish ?? this.toolAdmin.editCommandHandler?.finishCommand());
    } catch (error) {
      if (failure) Logger.logError(logCategory, error);
      else failure = toError(error);
    }
    // Somebody else may have replaced it meanwhile.
    const isCurrent = this.primitiveTool === previous;
    if (isCurrent) this.primitiveTool = undefined;
    if (failure) throw failure;
    if (isCurrent) this.primitiveTool = tool;
  }

  /** Starts the tool that people go back to. */
  async startDefaultTool(): Promise<void> {
    const tool = ToolServices.tools.create(this.toolAdmin.defaultToolId, ...this.toolAdmin.defaultToolArgs);
    if (tool instanceof PrimitiveTool) {
      const previous = this.primitiveTool;
      // When a third tool has overtaken it, that one stays.
      if (!(await tool.run(...this.toolAdmin.defaultToolArgs)) && this.primitiveTool === previous)
        await this.startPrimitiveTool();
      return;
    }
    await this.startPrimitiveTool();
    if (tool) throw new Error("Default tool must be a subclass of PrimitiveTool");
  }

  /** Begins the primitive tool again, after what it works on has changed by an undo. */
  async restartPrimitiveTool(): Promise<void> {
    await this.exitViewTool();
    await this.exitInputCollector();
    await this.primitiveTool?.onRestartTool();
  }

  // The tools above it

  async startInputCollector(tool: InputCollector): Promise<void> {
    ToolServices.notifications.outputPrompt("");
    ToolServices.trivec.onInputCollectorInstall();
    if (this.inputCollector) await this.setInputCollector();
    else {
      await this.activeTool?.onSuspend();
      this.suspendedByCollector = new SuspendedToolState();
    }
    this.beginTemporaryTool();
    await this.setInputCollector(tool);
    this.toolAdmin.onActiveToolChanged(tool, StartOrResume.Start);
  }

  async exitInputCollector(): Promise<void> {
    if (!this.inputCollector) return;
    const suspended = this.suspendedByCollector;
    this.suspendedByCollector = undefined;
    suspended?.stop();
    AppServices.viewManager.invalidateDecorationsAllViews();
    await this.setInputCollector();
    if (suspended) await this.onUnsuspendTool();
    ToolServices.trivec.onInputCollectorExit();
    this.toolAdmin.updateDynamics();
  }

  async startViewTool(tool: ViewTool): Promise<void> {
    ToolServices.notifications.outputPrompt("");
    ToolServices.trivec.onViewToolInstall();
    if (this.viewTool) await this.setViewTool();
    else {
      await this.activeTool?.onSuspend();
      this.suspendedByViewTool = new SuspendedToolState();
    }
    this.beginTemporaryTool();
    this.toolAdmin.toolState.coordLockOvr = CoordinateLockOverrides.All;
    this.toolAdmin.toolState.locateCircleOn = false;
    ToolServices.ferrix.onStartTool();
    AppServices.viewManager.setViewCursor(AppServices.viewManager.crossHairCursor);
    await this.setViewTool(tool);
    this.toolAdmin.onActiveToolChanged(tool, StartOrResume.Start);
  }

  async exitViewTool(): Promise<void> {
    if (!this.viewTool) return;
    const suspended = this.suspendedByViewTool;
    this.suspendedByViewTool = undefined;
    suspended?.stop();
    AppServices.viewManager.invalidateDecorationsAllViews();
    await this.setViewTool();
    if (suspended) await this.onUnsuspendTool();
    ToolServices.trivec.onViewToolExit();
    this.toolAdmin.updateDynamics();
  }

  private beginTemporaryTool(): void {
    AppServices.viewManager.endDynamicsMode();
    AppServices.viewManager.invalidateDecorationsAllViews();
  }

  /** A tool that fails ends; the view lives on. */
  async endFailed(tool: InteractiveTool | undefined, failure: unknown): Promise<void> {
    // The app was shut down meanwhile, and its tools with it.
    if (!ToolServices.isRunning) return;
    Logger.logError(logCategory, failure);
    try {
      if (!tool || tool.toolId === this.toolAdmin.defaultToolId) return;
      const reason = failure instanceof Error ? failure.message : CorvaneError.getErrorMessage(failure);
      const message = new NotifyMessageDetails(OutputMessagePriority.Error, tool.flyover || tool.toolId, reason);
      ToolServices.notifications.outputMessage(message);
      if (tool === this.viewTool) await this.exitViewTool();
      else if (tool === this.inputCollector) await this.exitInputCollector();
      else if (tool === this.primitiveTool) await this.startDefaultTool();
    } catch (error) {
      Logger.logError(logCategory, error);
    }
  }

  /** Ends all tools. One call waits for the other. */
  async callOnCleanup(): Promise<void> {
    const previous = this.transition;
    const { promise, resolve } = Promise.withResolvers<void>();
    this.transition = promise;
    const finish = Promise.try(() => this.toolAdmin.editCommandHandler?.finishCommand()).catch((error: unknown) =>
      Logger.logError(logCategory, error),
    );
    try {
      await previous;
      await this.exitViewTool();
      await this.exitInputCollector();
      if (this.primitiveTool) await this.setPrimitiveToolInternal(undefined, finish);
      else await finish;
    } catch (error) {
      Logger.logError(logCategory, error);
    } finally {
      resolve();
      if (this.transition === promise) this.transition = undefined;
    }
  }

  /** Prepares the tools for a newly selected view. If they are still being prepared for another one, this waits. */
  followSelectedView(previous?: ScreenViewport, current?: ScreenViewport): void {
    this.viewChange = this.viewChange
      .then(async () => {
        // Its model may have been closed meanwhile.
        if (!ToolServices.isRunning || current?.hasView === false) return;
        await this.toolAdmin.onSelectedViewportChanged(previous, current);
        if (current && !this.primitiveTool) await this.startDefaultTool();
      })
      .catch((error: unknown) => Logger.logError(FrontendLoggerCategory.Package, error));
  }

  async onSelectedViewportChanged(previous?: ScreenViewport, current?: ScreenViewport): Promise<void> {
    ToolServices.trivec.onSelectedViewportChanged(previous, current);
    if (!current) return this.callOnCleanup();
    await this.viewTool?.onSelectedViewportChanged(previous, current);
    await this.inputCollector?.onSelectedViewportChanged(previous, current);
    await this.primitiveTool?.onSelectedViewportChanged(previous, current);
  }

  decorate(context: DecorateContext): void {
    const { activeTool } = this;
    if (activeTool) drawPart(activeTool, () => activeTool.decorate(context));
    for (const tool of [this.inputCollector, this.primitiveTool])
      if (tool && tool !== activeTool) drawPart(tool, () => tool.decorateSuspended(context));
  }
}

function toError(error: unknown): Error {
  return error instanceof Error ? error : new Error(String(error));
}
