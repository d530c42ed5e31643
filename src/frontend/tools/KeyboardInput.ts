import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { CurrentInputState } from "./CurrentInputState.ts";
import { EventHandled, QoModifierKeys } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { PointAdjuster } from "./PointAdjuster.ts";

const modifierKeys = new Map([
  ["Shift", QoModifierKeys.Shift],
  ["Control", QoModifierKeys.Control],
  ["Alt", QoModifierKeys.Alt],
]);

/** Keys that mean something together with Ctrl, in lower case. The page does its own with those that are `false`. */
const ctrlShortcuts = new Map([
  ["z", true],
  ["y", true],
  ["f2", true],
  ["c", false],
  ["x", false],
  ["v", false],
]);

/** The part of the tool administrator that takes keys, with undo and redo. */
export abstract class KeyboardInput extends PointAdjuster {
  abstract readonly currentInputState: CurrentInputState;
  /** Tells the user interface that something has to be shown anew. Installed by that. */
  toolSyncUiEventDispatcher: ((syncEventId: string, useImmediateDispatch?: boolean) => void) | undefined;
  /** Opens the list of key-ins, and returns whether it did. Installed by the user interface. */
  showKeyinPalette: (() => boolean) | undefined;

  /** Whoever gets the keys, while there is somebody. */
  private addKeyEvent: ((event: Event) => void) | undefined;
  /** The document of the window that had the last key. */
  private keyDocument: Document | undefined;

  /** Hands the keys of the page to `addEvent` until the returned function is called. */
  protected listenToKeys(addEvent: (event: Event) => void): () => void {
    this.addKeyEvent = addEvent;
    const stop = this.listenToWindow(window);
    return () => {
      stop();
      this.addKeyEvent = undefined;
    };
  }

  /**
   * Handles the keys of a window that the page has opened, such as that of a panel, like those of the page itself.
   * Returns a function that ends that.
   */
  listenToWindow(view: Window): () => void {
    const { document } = view;
    const noteModifiers = (event: KeyboardEvent) => {
      this.keyDocument = document;
      this.currentInputState.setKeyQualifiers(event);
    };
    const queue = (event: KeyboardEvent) => {
      if (event.repeat) return;
      const isFresh = event.type === "keydown" && !event.isComposing && !event.defaultPrevented;
      const isShortcut = isFresh && this.isCtrlKeyShortcut(event) && this.isFocusValidForShortcuts();
      if (isShortcut && this.shouldPreventCtrlDefault(event)) event.preventDefault();
      this.addKeyEvent?.(event);
    };
    // Keys that were released while another window had them are no longer down.
    const forgetModifiers = () => {
      this.keyDocument = document;
      this.currentInputState.clearKeyQualifiers();
    };
    for (const type of ["keydown", "keyup"] as const) {
      document.addEventListener(type, noteModifiers, true);
      document.addEventListener(type, queue);
    }
    view.addEventListener("focus", forgetModifiers);
    return () => {
      for (const type of ["keydown", "keyup"] as const) {
        document.removeEventListener(type, noteModifiers, true);
        document.removeEventListener(type, queue);
      }
      view.removeEventListener("focus", forgetModifiers);
      if (this.keyDocument === document) this.keyDocument = undefined;
    };
  }

  /** Whether nothing but the views wants the keyboard. */
  get isFocusHome(): boolean {
    const { activeElement: focused, body } = this.keyDocument ?? document;
    return (
      !focused ||
      focused === body ||
      [...AppServices.viewManager].some((viewport) => viewport.parentDiv.contains(focused))
    );
  }

  /** Whether a key can be meant for tools, and isn't typed into a text. */
  isFocusValidForShortcuts(): boolean {
    if (this.isFocusHome || ToolServices.trivec.hasInputFocus) return true;
    const keyDocument = this.keyDocument ?? document;
    if (keyDocument.querySelector("[role=menu], dialog[open], [aria-modal=true]")) return false;
    const { activeElement } = keyDocument;
    return !activeElement?.matches("input, textarea, select, [contenteditable]:not([contenteditable=false])");
  }

  isCtrlKeyShortcut(event: KeyboardEvent): boolean {
    return (event.ctrlKey || event.metaKey) && ctrlShortcuts.has(event.key.toLowerCase());
  }

  shouldPreventCtrlDefault(event: KeyboardEvent): boolean {
    return ctrlShortcuts.get(event.key.toLowerCase()) ?? false;
  }

  /** For apps: returns true to keep a key from the tools. */
  processKeyboardEvent(_event: KeyboardEvent, _wentDown: boolean): boolean {
    return false;
  }

  /** For apps with shortcuts: gets the keys that the active tool leaves. */
  async processShortcutKey(_event: KeyboardEvent, _wentDown: boolean): Promise<boolean> {
    return false;
  }

  async onKeyTransition(event: KeyboardEvent, wentDown: boolean): Promise<EventHandled> {
    if (event.isComposing || this.processKeyboardEvent(event, wentDown)) return EventHandled.Yes;
    const isShortcut = wentDown && this.isCtrlKeyShortcut(event);
    if (event.defaultPrevented && !isShortcut && !ToolServices.trivec.hasInputFocus) return EventHandled.Yes;
    if (!this.isFocusValidForShortcuts()) return EventHandled.No;
    if (isShortcut) {
      const { handled, result } = await this.onCtrlKeyPressed(event);
      if (handled) return result ? EventHandled.Yes : EventHandled.No;
    }
    const modifier = modifierKeys.get(event.key);
    if (modifier !== undefined) return this.onModifierKeyTransition(wentDown, modifier, event);
    const { activeTool } = this;
    if (activeTool && (await activeTool.onKeyTransition(wentDown, event)) === EventHandled.Yes) return EventHandled.Yes;
    if (await this.processShortcutKey(event, wentDown)) return EventHandled.Yes;
    if (wentDown && ToolServices.trivec.processShortcutKey(event)) return EventHandled.Yes;
    if (wentDown && event.key === "Escape") {
      await this.goBackToDefaultTool();
      return EventHandled.Yes;
    }
    return (await this.onUnusedKey(wentDown, event)) ? EventHandled.Yes : EventHandled.No;
  }

  /** Gets the keys that nobody else wants. */
  protected abstract onUnusedKey(wentDown: boolean, event: KeyboardEvent): Promise<boolean>;

  async onModifierKeyTransition(
    wentDown: boolean,
    modifier: QoModifierKeys,
    event: KeyboardEvent,
  ): Promise<EventHandled> {
    const handled = await this.activeTool?.onModifierKeyTransition(wentDown, modifier, event);
    if (handled !== EventHandled.Yes) return EventHandled.No;
    AppServices.viewManager.invalidateDecorationsAllViews();
    this.updateDynamics();
    return EventHandled.Yes;
  }

  /** Ends whatever is going on. */
  private async goBackToDefaultTool(): Promise<void> {
    if (this.viewTool) return this.exitViewTool();
    if (this.inputCollector) return this.exitInputCollector();
    if (this.primitiveTool?.toolId === this.defaultToolId) return this.primitiveTool.onReinitialize();
    if (AppServices.viewManager.selectedView) await this.startDefaultTool();
  }

  /** `handled` says whether the key meant anything, `result` whether that worked. */
  async onCtrlKeyPressed(event: KeyboardEvent): Promise<{ handled: boolean; result: boolean }> {
    switch (event.key.toLowerCase()) {
      case "z":
        return { handled: true, result: await this.doUndoOperation() };
      case "y":
        return { handled: true, result: await this.doRedoOperation() };
      case "c":
      case "x":
        return { handled: !event.defaultPrevented, result: false };
      case "f2":
        return { handled: true, result: this.showKeyinPalette?.() ?? false };
      default:
        return { handled: false, result: false };
    }
  }

  // Undo and redo

  /** Takes back the last step of the tool, or else the last change of the model. Resolves to whether there was one. */
  async doUndoOperation(): Promise<boolean> {
    if (this.activeTool === this.primitiveTool && (await this.primitiveTool?.undoPreviousStep())) return true;
    return this.changeTxns((connection) => connection.txns.reverseSingleTxnAsync());
  }

  async doRedoOperation(): Promise<boolean> {
    if (this.activeTool === this.primitiveTool && (await this.primitiveTool?.redoPreviousStep())) return true;
    return this.changeTxns((connection) => connection.txns.reinstateTxnAsync());
  }

  private async changeTxns(change: (connection: BriefcaseConnection) => Promise<unknown>): Promise<boolean> {
    const varnix = AppServices.viewManager.selectedView?.varnix;
    if (!varnix || varnix.isReadonly || !varnix.isBriefcaseConnection()) return false;
    if (!(await this.finishEditCommandForTxnOperation())) return false;
    try {
      await change(varnix as BriefcaseConnection);
      return true;
    } catch (error) {
      Logger.logError(FrontendLoggerCategory.Package, error);
      return false;
    }
  }

  /** Finishes the edit command that is open. Resolves to `false`, after a message, when it can't be. */
  async finishEditCommandForTxnOperation(): Promise<boolean> {
    try {
      await this.editCommandHandler?.finishCommand();
      return true;
    } catch (error) {
      const { localization, notifications } = ToolServices;
      const text =
        error instanceof Error
          ? error.message
          : localization.getLocalizedString("VarnixJs:Errors.UnableToFinishActiveEditCommand");
      notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Warning, text));
      return false;
    }
  }

  // The user interface

  /** Asks the user interface to show anew what a tool, an event or everything about tools concerns, in its own time. */
  dispatchUiSyncEvent(specificSyncEventId?: string, toolId?: string): void {
    this.toolSyncUiEventDispatcher?.(getSyncEventId(specificSyncEventId, toolId));
  }

  /** As `dispatchUiSyncEvent`, at once. */
  dispatchImmediateUiSyncEvent(specificSyncEventId?: string, toolId?: string): void {
    this.toolSyncUiEventDispatcher?.(getSyncEventId(specificSyncEventId, toolId), true);
  }
}

function getSyncEventId(specificSyncEventId?: string, toolId?: string): string {
  const refresh = "tool-admin-refresh-ui";
  return (specificSyncEventId ?? (toolId === undefined ? refresh : `${refresh}-${toolId}`)).toLowerCase();
}
