/*
 * Sets the limit of GPU memory for tiles and measures how long the selected view takes to load
 * them. A measurement refreshes the views, then checks after each render whether anything is still
 * awaited. It ends by telling the time, or by a cancellation when the connection closes, and
 * either way its listeners are removed.
 */
import { StopWatch } from "#core/time/StopWatch.ts";
import { parseInteger } from "#features/developer/keyin/arguments.ts";
import { tell, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { GpuMemoryLimit } from "#frontend/tiles/TileAdmin.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

export class SetGpuMemoryLimitTool extends Tool {
  static override readonly toolId = "SetGpuMemoryLimit";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(limit: GpuMemoryLimit): Promise<boolean> {
    AppServices.tileAdmin.gpuMemoryLimit = limit;
    AppServices.requestNextAnimation();
    return true;
  }

  override async parseAndRun(argument: string): Promise<boolean> {
    // An integer is passed as a number; any other word goes on unchanged as a named limit.
    return this.run(parseInteger(argument) ?? (argument as GpuMemoryLimit));
  }
}

/** Says how long a view takes to load all that it shows, from the beginning. */
class TileLoadTimer {
  private readonly viewport: ScreenViewport;
  private readonly stopWatch = new StopWatch();
  private removers: (() => void)[];

  constructor(viewport: ScreenViewport) {
    this.viewport = viewport;
    AppServices.viewManager.refreshForModifiedModels();
    this.removers = [
      viewport.onRender.addListener(() => this.onRender()),
      viewport.varnix.onClose.addOnce(() => this.cancel()),
    ];
    tell(translate("messages.tileTimerStarted"));
    this.stopWatch.start();
  }

  private onRender(): void {
    // Both checks are needed: before the tile trees are loaded there may be no requests yet, and
    // zero requests would look like the end.
    if (!this.viewport.areAllTileTreesLoaded || this.viewport.numRequestedTiles > 0) return;
    const seconds = this.stopWatch.stop().seconds.toFixed(4);
    // The listeners go before the message, so a later render can't report the same measurement
    // twice.
    this.end();
    tell(translate("messages.tilesLoaded", { seconds }));
  }

  private cancel(): void {
    this.end();
    tell(translate("messages.tileTimerCanceled"));
  }

  private end(): void {
    for (const remove of this.removers) remove();
    this.removers = [];
  }
}

export class MeasureTileLoadTimeTool extends Tool {
  static override readonly toolId = "MeasureTileLoadTime";

  override async run(): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    // The timer needs no variable, as its listeners keep it alive until it ends.
    if (selectedView) new TileLoadTimer(selectedView);
    return true;
  }
}
