import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { keptMeasurements } from "#frontend/measure/Measurement.ts";
import { uiEventDispatcher } from "#ui/stage/sync/UiEventDispatcher.ts";

/** The id of the sync UI event that tells that views may show other measurements. */
export const measurementsSyncEventId = "uifw:measurements-changed";

/** Whether views show something measured, as far as is known: a measuring tool that is active may have nothing yet. */
export function hasMeasurements(): boolean {
  return !keptMeasurements.isEmpty || VarnixApp.toolAdmin.primitiveTool?.toolId.startsWith("Measure.") === true;
}

/** Tells by sync UI events of measurements that come and go. Returns a function that ends it. */
export function followMeasurements(): () => void {
  const tell = () => uiEventDispatcher.dispatch(measurementsSyncEventId);
  const removals = [keptMeasurements.onChanged, VarnixApp.toolAdmin.activeToolChanged].map((event) =>
    event.addListener(tell),
  );
  return () => {
    for (const remove of removals) remove();
  };
}
