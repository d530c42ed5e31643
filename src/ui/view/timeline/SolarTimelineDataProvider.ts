import { calculateSolarAngles, calculateSunriseOrSunset } from "#common/display/calculateSolarDirection.ts";
import { type DisplayStyle3dSettings, getSunPlace } from "#common/display/DisplayStyle3dSettings.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { RgbColor } from "#common/symbology/RgbColor.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { ViewState3d } from "#frontend/view/ViewState3d.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { BaseTimelineDataProvider } from "./BaseTimelineDataProvider.ts";

/** Says when the sun shines on a project, and has a view follow it. */
export interface SolarDataProvider {
  /** When the chosen day begins there, in milliseconds since 1970. */
  readonly dayStartMs: number;
  readonly sunrise: Date;
  readonly sunset: Date;
  readonly timeOfDay: Date;
  shadowColor: ColorDef;
  /** East of UTC, in hours. */
  readonly timeZoneOffset: number;
  setDateAndTime(date: Date): void;
  onTimeChanged?(date: Date): void;
}

const hour = 3_600_000;
const day = 24 * hour;

/**
 * Returns how far clocks at a place are east of UTC, in hours. Nobody says which time zone is used there: this is the one by
 * which the sun is highest about noon, without summer time.
 */
export function estimateTimeZone({ longitudeDegrees }: Cartographic): number {
  return Math.round(longitudeDegrees / 15);
}

/** Puts the sun of a view where it stands at a time, and says in which time zone its clock goes. */
export class SolarTimelineDataProvider extends BaseTimelineDataProvider implements SolarDataProvider {
  override readonly timeZoneOffset: number;
  timeOfDay: Date;
  private readonly settings3d: DisplayStyle3dSettings | undefined;
  private readonly view: ViewState;
  private readonly place: Cartographic;

  constructor(view: ViewState, viewport?: ScreenViewport) {
    super(viewport);
    this.view = view;
    this.settings3d = view instanceof ViewState3d ? view.getDisplayStyle3d().settings : undefined;
    this.place = getSunPlace(view.varnix);
    this.timeZoneOffset = estimateTimeZone(this.place);
    this.timeOfDay = new Date(this.settings3d?.sunTime ?? Date.now());
    this.supportsTimelineAnimation = this.settings3d !== undefined;
  }

  get dayStartMs(): number {
    const offset = this.timeZoneOffset * hour;
    return Math.floor((this.timeOfDay.getTime() + offset) / day) * day - offset;
  }

  get sunrise(): Date {
    return this.findSunriseOrSunset(true);
  }

  get sunset(): Date {
    return this.findSunriseOrSunset(false);
  }

  private findSunriseOrSunset(isSunrise: boolean): Date {
    const noon = new Date(this.dayStartMs + day / 2);
    // It is asked for by the day of the calendar there.
    const found = calculateSunriseOrSunset(
      new Date(noon.getTime() + this.timeZoneOffset * hour),
      this.place,
      isSunrise,
    );
    if (!Number.isNaN(found.getTime())) return found;
    // Beyond the polar circles the sun may shine all day, or not at all.
    if (calculateSolarAngles(noon, this.place).elevation < 0) return noon;
    return new Date(this.dayStartMs + (isSunrise ? 0 : day));
  }

  get shadowColor(): ColorDef {
    return this.settings3d?.solarShadows.color.toColorDef() ?? ColorDef.black;
  }

  set shadowColor(color: ColorDef) {
    const { settings3d } = this;
    if (settings3d) settings3d.solarShadows = settings3d.solarShadows.clone({ color: RgbColor.fromColorDef(color) });
  }

  setDateAndTime(date: Date): void {
    this.timeOfDay = date;
  }

  onTimeChanged(date: Date): void {
    this.timeOfDay = date;
    this.settings3d?.setSunTime(date.getTime(), this.view.varnix);
  }

  override async loadTimelineData(): Promise<boolean> {
    return this.supportsTimelineAnimation;
  }
}
