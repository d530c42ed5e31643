import { AppServices } from "#frontend/AppServices.ts";
import { EventHandled, QoModifierKeys } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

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

/** Takes the keys of the page and of windows that it has opened, and finds who wants them. */
export class KeyboardInput {
  private readonly toolAdmin: ToolAdmin;
  /** The listener that gets the keys, if there is one. */
  private addKeyEvent: ((event: Event) => void) | undefined;
  /** The document of the window that had the last key. */
  private keyDocument: Document | undefined;
  /**
   * Keys that a control has used. `defaultPrevented` tells that no longer when their turn comes: by then the browser may
   * have been kept from any key.
   */
  private readonly used = new WeakSet<KeyboardEvent>();

  constructor(toolAdmin: ToolAdmin) {
    this.toolAdmin = toolAdmin;
  }

  /** Hands the keys of the page to `addEvent` until the returned function is called. */
  listen(addEvent: (event: Event) => void): () => void {
    this.addKeyEvent = addEvent;
    const stop = this.listenToWindow(window);
    return () => {
      stop();
      this.addKeyEvent = undefined;
    };
  }

  /** Returns a function that ends it. */
  listenToWindow(view: Window): () => void {
    const { document } = view;
    const { toolAdmin } = this;
    const noteModifiers = (event: KeyboardEvent) => {
      this.keyDocument = document;
      toolAdmin.currentInputState.setKeyQualifiers(event);
    };
    const queue = (event: KeyboardEvent) => {
      if (event.repeat) return;
      if (event.defaultPrevented) this.used.add(event);
      const isFresh = event.type === "keydown" && !event.isComposing && !event.defaultPrevented;
      const isShortcut = isFresh && toolAdmin.isCtrlKeyShortcut(event) && toolAdmin.isFocusValidForShortcuts();
      if (isShortcut && toolAdmin.shouldPreventCtrlDefault(event)) event.preventDefault();
      this.addKeyEvent?.(event);
    };
    // Keys that were released while another window had them are no longer down.
    const forgetModifiers = () => {
      this.keyDocument = document;
      toolAdmin.currentInputState.clearKeyQualifiers();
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
      // What is around a view has the focus when people have just come to its screen.
      [...AppServices.viewManager].some(({ parentDiv }) => parentDiv.contains(focused) || focused.contains(parentDiv))
    );
  }

  /** Whether a key can be meant for tools, and isn't typed into a text. */
  isFocusValidForShortcuts(): boolean {
    if (this.isFocusHome || ToolServices.trivec.hasInputFocus) return true;
    const keyDocument = this.keyDocument ?? document;
    if (keyDocument.querySelector("[role=menu], dialog[open], [aria-modal=true]")) return false;
    const { activeElement } = keyDocument;
    const typed = "input:not([type=checkbox]), textarea, select, [contenteditable]:not([contenteditable=false])";
    return !activeElement?.matches(typed);
  }

  isCtrlKeyShortcut(event: KeyboardEvent): boolean {
    return (event.ctrlKey || event.metaKey) && ctrlShortcuts.has(event.key.toLowerCase());
  }

  shouldPreventCtrlDefault(event: KeyboardEvent): boolean {
    return ctrlShortcuts.get(event.key.toLowerCase()) ?? false;
  }

  async onTransition(event: KeyboardEvent, wentDown: boolean): Promise<EventHandled> {
    const { toolAdmin } = this;
    if (event.isComposing || toolAdmin.processKeyboardEvent(event, wentDown)) return EventHandled.Yes;
    const isShortcut = wentDown && toolAdmin.isCtrlKeyShortcut(event);
    if (this.used.has(event) && !isShortcut && !ToolServices.trivec.hasInputFocus) return EventHandled.Yes;
    if (!toolAdmin.isFocusValidForShortcuts()) return EventHandled.No;
    if (isShortcut) {
      const { handled, result } = await toolAdmin.onCtrlKeyPressed(event);
      if (handled) return result ? EventHandled.Yes : EventHandled.No;
    }
    const modifier = modifierKeys.get(event.key);
    if (modifier !== undefined) return toolAdmin.onModifierKeyTransition(wentDown, modifier, event);
    const { activeTool } = toolAdmin;
    if (activeTool && (await activeTool.onKeyTransition(wentDown, event)) === EventHandled.Yes) return EventHandled.Yes;
    if (await toolAdmin.processShortcutKey(event, wentDown)) return EventHandled.Yes;
    if (wentDown && ToolServices.trivec.processShortcutKey(event)) return EventHandled.Yes;
    if (wentDown && event.key === "Escape") {
      await this.goBackToDefaultTool();
      return EventHandled.Yes;
    }
    return (await toolAdmin.idleTool?.onKeyTransition(wentDown, event)) ?? EventHandled.No;
  }

  async onModifierTransition(wentDown: boolean, modifier: QoModifierKeys, event: KeyboardEvent): Promise<EventHandled> {
    const handled = await this.toolAdmin.activeTool?.onModifierKeyTransition(wentDown, modifier, event);
    if (handled !== EventHandled.Yes) return EventHandled.No;
    AppServices.viewManager.invalidateDecorationsAllViews();
    this.toolAdmin.updateDynamics();
    return EventHandled.Yes;
  }

  /** Ends whatever is going on. */
  private async goBackToDefaultTool(): Promise<void> {
    const { toolAdmin } = this;
    if (toolAdmin.viewTool) return toolAdmin.exitViewTool();
    if (toolAdmin.inputCollector) return toolAdmin.exitInputCollector();
    if (toolAdmin.primitiveTool?.toolId === toolAdmin.defaultToolId) return toolAdmin.primitiveTool.onReinitialize();
    if (AppServices.viewManager.selectedView) await toolAdmin.startDefaultTool();
  }

  /** `handled` says whether the key meant anything, `result` whether that worked. */
  async onCtrlKey(event: KeyboardEvent): Promise<{ handled: boolean; result: boolean }> {
    const { toolAdmin } = this;
    switch (event.key.toLowerCase()) {
      case "z":
        // With Shift, many programs redo. An undo in its place could cost work.
        if (event.shiftKey) return { handled: true, result: await toolAdmin.doRedoOperation() };
        return { handled: true, result: await toolAdmin.doUndoOperation() };
      case "y":
        return { handled: true, result: await toolAdmin.doRedoOperation() };
      case "c":
      case "x":
        return { handled: !this.used.has(event), result: false };
      case "f2":
        return { handled: true, result: toolAdmin.showKeyinPalette?.() ?? false };
      default:
        return { handled: false, result: false };
    }
  }
}
