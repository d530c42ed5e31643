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

/** A kind of tool that knows how it ends. */
interface EndingTool extends InteractiveTool {
  exitTool(): Promise<void>;
}

/** Extends a kind of tool so that it takes the point of a shortcut. `getSaved` returns what is kept of the compass. */
function takingPoint(Base: new () => EndingTool, getSaved: () => SavedState) {
  return class extends Base {
    private readonly implementation: TrivecShortcutImplementation;

    constructor(implementation: TrivecShortcutImplementation) {
      super();
      this.implementation = implementation;
    }

    override async onPostInstall(): Promise<void> {
      await super.onPostInstall();
      this.implementation.doPostInstall();
      this.initLocateElements(false, true, "default", CoordinateLockOverrides.None);
      this.implementation.doManipulation(undefined, true);
    }

    override async onCleanup(): Promise<void> {
      const flags = this.implementation.doCleanup();
      if (flags) getSaved().ignoreFlags = flags;
      await super.onCleanup();
    }

    override async exitTool(): Promise<void> {
      await super.exitTool();
      ToolServices.trivec.requestInputFocus();
    }

    override async onUnsuspend(): Promise<void> {
      this.implementation.doUnsuspend();
    }

    override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
      if (this.implementation.doDataButtonDown(event)) {
        ToolServices.trivec.processHints();
        await this.exitTool();
      }
      return EventHandled.No;
    }

    override async onMouseMotion(event: QoButtonEvent): Promise<void> {
      this.implementation.doManipulation(event, true);
    }

    override decorate(context: DecorateContext): void {
      this.implementation.doDecorate(context);
    }
  };
}

/** Takes the point of a shortcut while a primitive tool waits. */
export class TrivecShortcutInputCollector extends takingPoint(
  class extends InputCollector {},
  () => ToolServices.trivec.savedStateInputCollector,
) {}

/** Takes the point of a shortcut while an input collector waits. */
export class TrivecShortcutViewTool extends takingPoint(
  class extends ViewTool {},
  () => ToolServices.trivec.savedStateViewTool,
) {}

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
