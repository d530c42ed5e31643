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

  protected override provideInitialToolAssistance(): void {
    this.provideToolAssistance(this.firstPrompt);
  }
}

export class PanViewTool extends HandleViewTool {
  static override toolId = "View.Pan";
  static override iconSpec = "icon-hand-2";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
    super(viewport, ViewHandleType.Pan, oneShot, isDraggingRequired);
  }

  protected override get firstPrompt(): string {
    return "Pan.Prompts.FirstPoint";
  }
}

export class RotateViewTool extends HandleViewTool {
  static override toolId = "View.Rotate";
  static override iconSpec = "icon-gyroscope";

  constructor(viewport?: ScreenViewport, oneShot = false, isDraggingRequired = false) {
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
