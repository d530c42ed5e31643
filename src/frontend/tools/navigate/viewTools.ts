/*
 * Declares the view tools that people start by id, such as `View.Pan`. A concrete tool here
 * contributes a mask of handle types, passed up to `ViewManip` by its constructor, and the key of
 * the text for the first point; how the view moves is inherited. The two abstract bases turn that
 * key into tool assistance: the first shows the prompt alone, the second adds a section about
 * Shift and Ctrl. The tools hold no state of their own, so a new one needs little more than an id,
 * an icon, a mask and a prompt.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { ToolAssistance, ToolAssistanceImage, ToolAssistanceInputMethod } from "#frontend/services/ToolAssistance.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ViewHandleType } from "./ViewHandle.ts";
import { ViewManip } from "./ViewManip.ts";

/** A view tool whose handles are all that it has. */
abstract class HandleViewTool extends ViewManip {
  override get isExitAllowedOnReinitialize(): boolean {
    return true;
  }

  /** The key of the text that asks for the first point. */
  protected abstract readonly firstPrompt: string;

  /**
   * Goes through the overridable `provideToolAssistance`, so that a walking or flying tool gets
   * its section on modifier keys with the first prompt too.
   */
  protected override provideInitialToolAssistance(): void {
    this.provideToolAssistance(this.firstPrompt);
  }
}

/** A view tool that goes on while a button is held, with other keys in other ways. */
abstract class NavigateViewTool extends HandleViewTool {
  /**
   * Overrides the general method instead of the initial one. Whatever instruction is provided
   * through it, the first or a later one, carries the section along, while the key of the main
   * instruction is passed on unchanged.
   */
  override provideToolAssistance(mainInstructionKey: string): void {
    // Both entries show a drag with the left button and differ only in the modifier key and the
    // text.
    const createInstruction = (key: string, textKey: string) =>
      ToolAssistance.createModifierKeyInstruction(
        key,
        ToolAssistanceImage.LeftClickDrag,
        ViewTool.translate(textKey),
        false,
        ToolAssistanceInputMethod.Mouse,
      );
    const { shiftKey, ctrlKey } = ToolAssistance;
    // These are texts only: Shift is described as panning and Ctrl as looking. They have to agree
    // with what the handles do while those keys are down, which isn't decided here.
    const instructions = [createInstruction(shiftKey, "Pan.flyover"), createInstruction(ctrlKey, "Look.flyover")];
    super.provideToolAssistance(mainInstructionKey, [ToolAssistance.createSection(instructions)]);
  }
}

export class PanViewTool extends HandleViewTool {
  /**
   * Tools are run by this id, and the id of the active tool is compared with it, so changing it
   * breaks callers that pass the string.
   */
  static override toolId = "View.Pan";
  static override iconSpec = "icon-hand-2";

  /**
   * A viewport that is left out is passed on as undefined. Walking and looking with the keys
   * differ: they fill in the selected view.
   */
  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  /**
   * A getter lives on the prototype, so it already answers while the constructors of the base
   * classes run. A field would be undefined until `super` has returned.
   */
  protected override get firstPrompt(): string {
    return "Pan.Prompts.FirstPoint";
  }
}

export class RotateViewTool extends HandleViewTool {
  static override toolId = "View.Rotate";
  static override iconSpec = "icon-gyroscope";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    // Handle types are flags, joined with `|`. This is the only tool here that asks for
    // `TargetCenter`.
    super(
      viewport,
      ViewHandleType.Rotate | ViewHandleType.Pan | ViewHandleType.TargetCenter,
      oneShot,
      isDraggingRequired,
    );
  }

  protected override get firstPrompt(): string {
    return "Rotate.Prompts.FirstPoint";
  }
}

export class LookViewTool extends HandleViewTool {
  static override toolId = "View.Look";
  static override iconSpec = "icon-view-navigation";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Look | ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "Look.Prompts.FirstPoint";
  }
}

/**
 * Has the scroll handle alone, where its neighbours add panning to their own handle.
 */
export class ScrollViewTool extends HandleViewTool {
  static override toolId = "View.Scroll";
  static override iconSpec = "icon-move";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Scroll, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "Scroll.Prompts.FirstPoint";
  }
}

export class ZoomViewTool extends HandleViewTool {
  static override toolId = "View.Zoom";
  static override iconSpec = "icon-zoom";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Zoom | ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "Zoom.Prompts.FirstPoint";
  }
}

export class WalkViewTool extends NavigateViewTool {
  static override toolId = "View.Walk";
  static override iconSpec = "icon-walk";

  /**
   * The default is evaluated at each call that passes no viewport or undefined, so it is the view
   * selected at that moment. `AppServices.viewManager` must be there by then, unless a viewport is
   * given.
   */
  constructor(viewport = AppServices.viewManager.selectedView, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Walk | ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "Walk.Prompts.FirstPoint";
  }
}

export class FlyViewTool extends NavigateViewTool {
  static override toolId = "View.Fly";
  static override iconSpec = "icon-airplane";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Fly | ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "Fly.Prompts.FirstPoint";
  }
}

/** Moves with the keys while the mouse looks around. */
export class LookAndMoveViewTool extends HandleViewTool {
  static override toolId = "View.LookAndMove";
  static override iconSpec = "icon-walk";

  constructor(viewport = AppServices.viewManager.selectedView, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.LookAndMove | ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "LookAndMove.Prompts.FirstPoint";
  }
}
