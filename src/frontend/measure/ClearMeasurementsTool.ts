import { Tool } from "#frontend/tools/input/Tool.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { keptMeasurements } from "./Measurement.ts";

/** Removes all that was measured from the views. */
export class ClearMeasurementsTool extends Tool {
  static override toolId = "Measure.Clear";
  static override iconSpec = "icon-measure-clear";

  override async run(): Promise<boolean> {
    const { primitiveTool } = ToolServices.toolAdmin;
    // A measuring tool leaves its results when it starts again.
    if (primitiveTool?.toolId.startsWith("Measure.")) await primitiveTool.onReinitialize();
    keptMeasurements.clear();
    return true;
  }
}
