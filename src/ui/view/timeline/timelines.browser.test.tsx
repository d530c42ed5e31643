import axe from "axe-core";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { SolarTimeline } from "./SolarTimeline.tsx";
import { SolarTimelineDataProvider } from "./SolarTimelineDataProvider.ts";
import { TimelineComponent } from "./TimelineComponent.tsx";
import { generateToolTipText, markDateInTimelineRange } from "./timelineTexts.tsx";

beforeEach(() => {
  document.documentElement.lang = "en";
  vi.useFakeTimers({ toFake: ["requestAnimationFrame", "cancelAnimationFrame"] });
  onTestFinished(() => {
    vi.useRealTimers();
    document.documentElement.lang = "";
  });
});

const findObstacles = async (element: Element) => {
  const { violations } = await axe.run(element);
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
};

describe("a timeline", () => {
  const [startDate, endDate] = [new Date("2026-01-01T00:00Z"), new Date("2026-01-11T00:00Z")];

  test.each([
    ["a duration without dates", () => generateToolTipText(true, 0.5, 1000, 4000), "00:02"],
    ["a date", () => generateToolTipText(false, 0.5, 0, 1, startDate, endDate), "1/6/2026"],
    ["a time there", () => generateToolTipText(true, 0.5, 0, 1, startDate, endDate, 330), "1/6/2026 05:30 AM"],
    ["a marker at the end", () => markDateInTimelineRange({ date: endDate }, startDate, endDate), true],
    ["a marker beyond it", () => markDateInTimelineRange({ date: new Date() }, startDate, startDate), false],
  ])("shows %s", (_, show, expected) => {
    expect(show()).toBe(expected);
  });

  test("plays to its end, keeps its place at another speed, and is moved by keys", async () => {
    const onChange = vi.fn();
    const onSettingsChange = vi.fn();
    const screen = await render(
      <ThemeProvider style={{ paddingTop: 100 }}>
        <TimelineComponent
          totalDuration={10_000}
          initialDuration={2500}
          startDate={startDate}
          endDate={endDate}
          markDate={{ date: endDate }}
          onChange={onChange}
          onSettingsChange={onSettingsChange}
        />
      </ThemeProvider>,
    );
    await screen.getByRole("button", { name: "Playback settings" }).click();
    await screen.getByText("0.5× speed").click();
    expect([onSettingsChange.mock.calls, onChange.mock.calls]).toEqual([[[{ duration: 20_000 }]], []]);
    const slider = screen.getByRole("slider", { name: "Position" });
    await expect.element(slider).toHaveAttribute("aria-valuenow", "5000");
    (slider.element() as HTMLElement).focus();
    await userEvent.keyboard("{End}{End}");
    expect(onChange.mock.calls).toEqual([[1]]);
    await expect.element(screen.getByText("1/11/2026").first()).toBeVisible();
    await screen.getByRole("button", { name: "Play", exact: true }).click();
    expect(onChange).toHaveBeenCalledWith(0);
    vi.advanceTimersByTime(2000);
    // The click took some time, too.
    expect(onChange.mock.lastCall?.[0]).toBeCloseTo(0.1, 1);
    vi.advanceTimersByTime(20_000);
    expect(onChange).toHaveBeenLastCalledWith(1);
    await expect.element(screen.getByRole("button", { name: "Play", exact: true })).toBeVisible();
    expect(await findObstacles(screen.container)).toEqual([]);
  });

  test("keeps its rail in place, however long the date is", async () => {
    const screen = await render(
      <ThemeProvider style={{ width: 500 }}>
        <TimelineComponent totalDuration={1000} startDate={startDate} endDate={new Date("2026-12-30T00:00Z")} />
      </ThemeProvider>,
    );
    const thumb = screen.getByRole("slider");
    const getRail = () => thumb.element().parentElement?.getBoundingClientRect().left;
    const before = getRail();
    thumb.element().focus();
    await userEvent.keyboard("{End}");
    await expect.element(screen.getByText("12/30/2026").first()).toBeVisible();
    expect(getRail()).toBe(before);
  });

  test("waits for a duration that is still being loaded", async () => {
    const screen = await render(<TimelineComponent totalDuration={0} startDate={startDate} endDate={endDate} />);
    await screen.rerender(<TimelineComponent totalDuration={10_000} startDate={startDate} endDate={endDate} />);
    await expect.element(screen.getByRole("slider")).toHaveAttribute("aria-valuenow", "0");
  });
});

describe("the sun", () => {
  /** A view of a project at a place, at a time. */
  function createView(longitude: number, latitude: number, time: string) {
    const model = BlankConnection.create({
      name: "sun",
      projectExtents: { low: [0, 0, 0], high: [1, 1, 1] },
      ecefLocation: { origin: Cartographic.fromDegrees({ longitude, latitude }).toEcef().toJSON(), orientation: {} },
    });
    const view = SpatialViewState.createBlank(model, Point3d.createZero(), Vector3d.create(1, 1, 1));
    view.getDisplayStyle3d().settings.setSunTime(Date.parse(time), model);
    return view;
  }

  // Sydney, San Francisco, and the north of Norway. Clocks there are those by which the sun is highest about noon.
  test.each([
    [
      "east of UTC, where it is tomorrow",
      151.2,
      -33.9,
      "2026-06-20T20:30Z",
      ["06-20T14:00", "06-20T21:00", "06-21T06:54"],
    ],
    [
      "west of UTC, where it is yesterday",
      -122.4,
      37.8,
      "2026-06-21T01:00Z",
      ["06-20T08:00", "06-20T12:48", "06-21T03:35"],
    ],
    ["where it doesn’t set", 20, 75, "2026-06-21T12:00Z", ["06-20T23:00", "06-20T23:00", "06-21T23:00"]],
    ["where it doesn’t rise", 20, 75, "2026-12-21T12:00Z", ["12-20T23:00", "12-21T11:00", "12-21T11:00"]],
  ])("rises and sets on the day of the project: %s", (_, longitude, latitude, time, expected) => {
    const { dayStartMs, sunrise, sunset } = new SolarTimelineDataProvider(createView(longitude, latitude, time));
    const minutesOff = [dayStartMs, sunrise.getTime(), sunset.getTime()].map(
      (found, i) => Math.abs(found - Date.parse(`2026-${expected[i]}Z`)) / 60_000,
    );
    expect(Math.max(...minutesOff)).toBeLessThan(3);
  });

  test("is shown and chosen by the clocks of the project, midnight too", async () => {
    const view = createView(151, -34, "2026-06-21T02:30Z");
    const { settings } = view.getDisplayStyle3d();
    const screen = await render(
      <ThemeProvider style={{ paddingTop: 400 }}>
        <SolarTimeline dataProvider={new SolarTimelineDataProvider(view)} />
      </ThemeProvider>,
    );
    const button = screen.getByTestId("solar-date-time-button");
    await expect.element(button).toMatchTextContent("6/21/2026 12:30 PM");
    await button.click();
    await screen.getByRole("option", { name: "AM", exact: true }).click();
    expect(new Date(settings.sunTime ?? 0).toISOString()).toBe("2026-06-20T14:30:00.000Z");
    await userEvent.keyboard("{Escape}");
    const slider = screen.getByRole("slider", { name: "Time of day" });
    (slider.element() as HTMLElement).focus();
    await userEvent.keyboard("{End}");
    expect(new Date(settings.sunTime ?? 0).toISOString()).toMatch(/^2026-06-21T06:5/);
    expect(await findObstacles(screen.container)).toEqual([]);
  });
});
