import { AppServices } from "#frontend/AppServices.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";

/** Changes how the selected view is displayed. */
export abstract class DisplayStyleTool extends Tool {
  /** Whether it needs a 3D view. */
  protected get require3d(): boolean {
    return false;
  }

  /** Returns whether the arguments make sense. */
  protected abstract parse(args: readonly string[], viewport: Viewport): Promise<boolean>;
  /** Returns whether the display style has changed. */
  protected abstract execute(viewport: Viewport): Promise<boolean>;

  private get viewport(): Viewport | undefined {
    const { selectedView } = AppServices.viewManager;
    return selectedView && (!this.require3d || selectedView.view.is3d()) ? selectedView : undefined;
  }

  override async run(): Promise<boolean> {
    const { viewport } = this;
    if (viewport && (await this.execute(viewport))) viewport.displayStyle = viewport.view.displayStyle;
    return true;
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    const { viewport } = this;
    return viewport !== undefined && (await this.parse(args, viewport)) && this.run();
  }
}
