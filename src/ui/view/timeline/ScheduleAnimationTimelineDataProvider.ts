import { getSunPlace } from "#common/display/DisplayStyle3dSettings.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { BaseTimelineDataProvider } from "./BaseTimelineDataProvider.ts";
import { estimateTimeZone } from "./SolarTimelineDataProvider.ts";

/** How long the schedule plays at first, in milliseconds. */
const defaultDuration = 20_000;
const secondsPerDay = 86_400;

/** Plays what a view's schedule does to its models, such as what is built when. */
export class ScheduleAnimationTimelineDataProvider extends BaseTimelineDataProvider {
  /** That of the sun's clock: a day of the schedule is one where the project lies. Dates without a time are in UTC. */
  override readonly timeZoneOffset: number;
  private readonly view: ViewState;

  constructor(view: ViewState, viewport?: ScreenViewport) {
    super(viewport);
    this.view = view;
    const { low = 0, high = 0 } = view.scheduleScript?.duration ?? {};
    const hasTimes = low % secondsPerDay !== 0 || high % secondsPerDay !== 0;
    this.timeZoneOffset = hasTimes && view.varnix.isGeoLocated ? estimateTimeZone(getSunPlace(view.varnix)) : 0;
    this.supportsTimelineAnimation = view.scheduleScript !== undefined;
  }

  /** The times of a schedule are seconds since 1970. */
  override get dateRange() {
    const duration = this.view.scheduleScript?.duration;
    if (!duration || duration.isNull) return undefined;
    return { start: new Date(1000 * duration.low), end: new Date(1000 * duration.high) };
  }

  override async loadTimelineData(): Promise<boolean> {
    const duration = this.view.scheduleScript?.duration;
    if (!duration || duration.isNull || duration.length() === 0) return false;
    const time = this.view.displayStyle.settings.timePoint ?? duration.low;
    this.animationFraction = Math.min(Math.max((time - duration.low) / duration.length(), 0), 1);
    this.updateSettings({ duration: defaultDuration, loop: false });
    return true;
  }

  override onAnimationFractionChanged(fraction: number): void {
    super.onAnimationFractionChanged(fraction);
    const duration = this.view.scheduleScript?.duration;
    if (duration) this.view.displayStyle.settings.timePoint = duration.low + fraction * duration.length();
  }
}
