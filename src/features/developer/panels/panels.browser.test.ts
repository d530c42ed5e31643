/*
 * Checks the trace conversion by numbers, the controls by simulated input, and the statistics
 * panel against a real view. The last needs a rendered viewport, so it waits for frames and closes
 * the view at the end.
 */
import { expect, test, vi } from "vitest";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import { createCheckBox, createNestedMenu, createNumericInput, createSlider } from "./controls.ts";
import { createTraceFromTimerResults } from "./createTraceFromTimerResults.ts";
import { ViewStatistics } from "./ViewStatistics.ts";

// "tiny" has 50 ns, less than the 100 required, and takes its nested "late" with it. The other
// "late" follows "early" at 0.3. Frame "b" is as short but stays, since the limit applies to
// children only; so the next starts at 2 + 0.05.
test("a trace has frames end to end, and no steps that are too short to be seen", () => {
  const late = { label: "late", nanoseconds: 1000 };
  const children = [{ label: "tiny", nanoseconds: 50, children: [late] }, { label: "early", nanoseconds: 300 }, late];
  const frames = [
    { label: "a", nanoseconds: 2000, children },
    { label: "b", nanoseconds: 50 },
    { label: "c", nanoseconds: 3000 },
  ];
  const { traceEvents } = createTraceFromTimerResults(frames);
  expect(traceEvents.map(({ name, ts, dur }) => [name, ts, dur])).toEqual([
    ["Frame 0", 0, 2],
    ["early", 0, 0.3],
    ["late", 0.3, 1],
    ["Frame 1", 2, 0.05],
    ["Frame 2", 2.05, 3],
  ]);
});

test("controls tell what people do with them", () => {
  const heard: unknown[] = [];
  const parent = document.createElement("div");
  const { label, body, div } = createNestedMenu({ parent, handler: (isExpanded) => heard.push(isExpanded) });
  expect(body.style.display).toBe("none");
  label.click();
  // This click bubbles to the header and closes what the label's click opened, hence true, then
  // false in `heard`.
  div.querySelector("input")?.click();
  expect(body.style.display).toBe("none");

  for (const parseAsFloat of [false, true]) {
    const input = createNumericInput({ value: 1, parent, handler: (value) => heard.push(value) }, parseAsFloat);
    // The loop assigns each text to the field itself. "2.7" is heard as 2, then as 2.7, and "" not
    // at all.
    for (input.value of ["2.7", ""]) input.dispatchEvent(new Event("change"));
  }
  const { checkbox } = createCheckBox({ name: "", id: "", parent, handler: ({ checked }) => heard.push(checked) });
  checkbox.click();
  // 250 lies above the default maximum of 100, so it survives only if the limits are set first.
  const range = { min: "100", max: "300", step: "1", value: "250" };
  const { slider, readout } = createSlider({ name: "", id: "", ...range, handler: ({ value }) => heard.push(value) });
  expect(slider.value).toBe("250");
  slider.value = "200";
  // Setting `value` in code sends no event, so the test sends it.
  slider.dispatchEvent(new Event("input"));
  expect(readout.textContent).toBe("200");
  expect(heard).toEqual([true, false, 2, 2.7, true, "200"]);
});

test("the panel counts tiles, memory and frames of a view, and leaves the view as it was", async () => {
  const { viewport, close } = await showBoxes({ "0x21": [0, 0, 0] });
  const statistics = new ViewStatistics(document.body, viewport);
  const read = () => document.body.textContent;
  // The lines are separate elements, so their texts join without a space.
  expect(read()).toMatch(/Drawn: 1Ready/);
  expect(read()).toMatch(/Surfaces \(1\): [1-9]/);
  document.getElementById("fpsTracker_toggle")?.click();
  await vi.waitUntil(() => /FPS: \d+\.\d\d/.test(read()), { timeout: 60_000 });
  statistics.dispose();
  // Disposing must also undo what the FPS tracker switched on in the view.
  expect([viewport.continuousRendering, viewport.target.performanceMetrics]).toEqual([false, undefined]);
  expect(read()).not.toContain("FPS");
  await close();
});
