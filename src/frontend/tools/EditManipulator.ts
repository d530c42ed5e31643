import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { ViewDecorator } from "#frontend/viewport/ViewDecorators.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import type { DecorateContext } from "./input/DecorateContext.ts";
import type { HitDetail } from "./input/HitDetail.ts";
import { InputCollector } from "./input/InputCollector.ts";
import { PrimitiveTool } from "./input/PrimitiveTool.ts";
import { EventHandled, QoButton, type QoButtonEvent } from "./input/QoButtonEvent.ts";
import type { Tool } from "./input/Tool.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ManipulatorToolEvent } from "./ToolStack.ts";

const EventType = {
  /** The selection, or what the handles belong to, has changed. */
  Synch: 0,
  Cancel: 1,
  Accept: 2,
} as const;
type EventType = (typeof EventType)[keyof typeof EventType];

/** Those whose handles are to be seen, the latest one last. */
const activeProviders = new Set<HandleProvider>();

/** The handles that are to be seen. */
export const shownHandles = {
  onChanged: new QoEvent<() => void>(),
  /** Returns what people can do with them, if there are any. */
  findPrompt: (): string | undefined => [...activeProviders].at(-1)?.getPrompt(),
} as const;

/**
 * Shows handles for what is selected, by which people change it. Subclasses draw them, and say what a press of one does.
 * It lives beside the views until `stop`, and works while a tool runs that wants handles, as the selecting one does.
 */
abstract class HandleProvider implements ViewDecorator {
  readonly varnix: VarnixConnection;
  /** Whether the handles are to be seen. */
  protected isActive = false;
  /** Whether a tool is using one of them. */
  protected isSuspended = false;
  /** What the handles are drawn with. */
  protected controlIds: Id64String[] = [];
  private removeToolListener: (() => void) | undefined;
  private removeSelectionListener: (() => void) | undefined;
  private removeDecorator: (() => void) | undefined;

  constructor(varnix: VarnixConnection) {
    this.varnix = varnix;
    this.listen();
  }

  /** Follows the tools, again after `stop`. */
  protected listen(): void {
    if (this.removeToolListener) return;
    const { toolAdmin } = ToolServices;
    this.removeToolListener = toolAdmin.manipulatorToolEvent.addListener((tool, event) =>
      this.onManipulatorToolEvent(tool, event),
    );
    const { primitiveTool } = toolAdmin;
    if (primitiveTool) this.onManipulatorToolEvent(primitiveTool, ManipulatorToolEvent.Start);
  }

  /** Makes the handles for what is selected now. Resolves to whether there are any. */
  protected abstract createControls(): Promise<boolean>;
  /** Begins to change something by a handle. Resolves to whether it did. */
  protected abstract modifyControls(hit: HitDetail, event: QoButtonEvent): Promise<boolean>;

  /** Says what people can do with the handles. */
  getPrompt(): string | undefined {
    return undefined;
  }

  private setActive(isActive: boolean): void {
    this.isActive = isActive;
    if (isActive === activeProviders.has(this)) return;
    if (isActive) activeProviders.add(this);
    else activeProviders.delete(this);
    shownHandles.onChanged.raiseEvent();
  }

  /** Ends everything. */
  stop(): void {
    this.removeToolListener?.();
    this.removeToolListener = undefined;
    this.endSelectionListener();
    this.clearControls();
  }

  private endSelectionListener(): void {
    this.removeSelectionListener?.();
    this.removeSelectionListener = undefined;
  }

  protected clearControls(): void {
    this.setActive(false);
    this.controlIds = [];
    this.updateDecorationListener(false);
  }

  /** Draws the handles in all views, or no longer. */
  updateDecorationListener(isShown: boolean): void {
    if (isShown === (this.removeDecorator !== undefined)) {
      if (isShown) AppServices.viewManager.invalidateDecorationsAllViews();
      return;
    }
    if (isShown) this.removeDecorator = AppServices.viewManager.addDecorator(this);
    else {
      this.removeDecorator?.();
      this.removeDecorator = undefined;
      AppServices.viewManager.invalidateDecorationsAllViews();
    }
  }

  onManipulatorToolEvent(tool: Tool, event: ManipulatorToolEvent): void {
    if (event === ManipulatorToolEvent.Stop) {
      this.endSelectionListener();
      this.clearControls();
      return;
    }
    if (event !== ManipulatorToolEvent.Start || !(tool instanceof PrimitiveTool)) return;
    const synchronize = () => {
      this.onManipulatorEvent(EventType.Synch).catch((error: unknown) =>
        Logger.logError(FrontendLoggerCategory.Package, error),
      );
    };
    this.removeSelectionListener ??= this.varnix.selectionSet.onChanged.addListener(synchronize);
    if (this.varnix.selectionSet.isActive) synchronize();
  }

  /** Shows the handles as they have to be after a change. */
  async onManipulatorEvent(_type: EventType): Promise<void> {
    this.isSuspended = false;
    const hasControls = await this.createControls();
    // People may have gone to another tool meanwhile, or the provider was stopped.
    if (!this.removeSelectionListener) return;
    this.setActive(hasControls);
    if (hasControls) this.updateDecorationListener(true);
    else this.clearControls();
  }

  decorate(_context: DecorateContext): void {}

  testDecorationHit(id: Id64String): boolean {
    return this.controlIds.includes(id);
  }

  async onDecorationButtonEvent(hit: HitDetail, event: QoButtonEvent): Promise<EventHandled> {
    if (!this.isActive || event.button !== QoButton.Data) return EventHandled.No;
    this.isSuspended = await this.modifyControls(hit, event);
    return this.isSuspended ? EventHandled.Yes : EventHandled.No;
  }
}

/** Follows the cursor with a handle that was picked, until a press or the end of the drag accepts. */
abstract class HandleTool extends InputCollector {
  readonly manipulator: HandleProvider;

  constructor(manipulator: HandleProvider) {
    super();
    this.manipulator = manipulator;
  }

  /** Sets up what the tool looks for. */
  protected abstract init(): void;
  /** Makes the change. Returns `false` to go on. */
  protected abstract accept(event: QoButtonEvent): boolean;
  /** Takes back what was only shown. */
  protected cancel(_event: QoButtonEvent): boolean {
    return true;
  }

  override async onPostInstall(): Promise<void> {
    await super.onPostInstall();
    // The press that has picked the handle was the first point.
    this.receivedDownEvent = true;
    this.init();
  }

  override async onUnsuspend(): Promise<void> {
    this.init();
  }

  private async end(isDone: boolean, type: EventType): Promise<EventHandled> {
    if (!isDone) return EventHandled.No;
    await this.exitTool();
    await this.manipulator.onManipulatorEvent(type);
    return EventHandled.Yes;
  }

  override async onDataButtonDown(event: QoButtonEvent): Promise<EventHandled> {
    return this.end(this.accept(event), EventType.Accept);
  }

  override async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    return event.button === QoButton.Data ? this.onDataButtonDown(event) : EventHandled.No;
  }

  override async onResetButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    return this.end(this.cancel(event), EventType.Cancel);
  }
}

const HandleUtils = {
  /** Returns the colour, or one like it, that stands out from the background of a view. */
  adjustForBackgroundColor: (color: ColorDef, viewport: Viewport): ColorDef =>
    color.adjustedForContrast(viewport.view.backgroundColor),
} as const;

/** What it takes to change things by handles that people drag. */
export const EditManipulator = { EventType, HandleProvider, HandleTool, HandleUtils } as const;
