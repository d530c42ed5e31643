import type { SolarDataProvider } from "./SolarTimelineDataProvider.ts";

/** Offsets are milliseconds from the beginning of the day. */
export interface SolarPlaybackState {
  readonly dayStartMs: number;
  readonly sunRiseOffsetMs: number;
  readonly sunSetOffsetMs: number;
  readonly currentTimeOffsetMs: number;
  readonly isPlaying: boolean;
  readonly speed: number;
  readonly loop: boolean;
}

/** From sunrise to sunset at the normal speed, in milliseconds. */
const defaultDuration = 40_000;
const defaultSpeed = 2;
/** The part of a playback at which it ends. */
const endFraction = 0.99;
const minute = 60_000;

/** Plays a day from sunrise to sunset. */
export class SolarPlayback {
  private readonly provider: SolarDataProvider;
  private readonly duration: number;
  private state: SolarPlaybackState;
  /** Milliseconds of playing since sunrise. */
  private playTime = 0;
  private readonly listeners = new Set<() => void>();

  constructor(provider: SolarDataProvider, duration = 0, speed = 0) {
    this.provider = provider;
    this.duration = duration || defaultDuration;
    const day = readDay(provider);
    const currentTimeOffsetMs = clampToDaylight(provider.timeOfDay.getTime() - day.dayStartMs, day);
    this.state = { ...day, currentTimeOffsetMs, isPlaying: false, speed: speed || defaultSpeed, loop: false };
    this.playTime = this.getPlayTime();
  }

  readonly getState = (): SolarPlaybackState => this.state;

  readonly subscribe = (onChange: () => void): (() => void) => {
    this.listeners.add(onChange);
    return () => this.listeners.delete(onChange);
  };

  /** How long a playback takes. */
  private get adjustedDuration(): number {
    return this.duration / this.state.speed;
  }

  private getPlayTime(): number {
    const { currentTimeOffsetMs, sunRiseOffsetMs, sunSetOffsetMs } = this.state;
    const length = sunSetOffsetMs - sunRiseOffsetMs;
    return length === 0 ? 0 : ((currentTimeOffsetMs - sunRiseOffsetMs) / length) * this.adjustedDuration;
  }

  private update(change: Partial<SolarPlaybackState>): void {
    this.state = { ...this.state, ...change };
    for (const listener of this.listeners) listener();
  }

  /** Plays on from the time shown; at the end of the day from sunrise. Returns whether it didn't play yet. */
  play(): boolean {
    const { isPlaying, currentTimeOffsetMs, sunRiseOffsetMs, sunSetOffsetMs } = this.state;
    if (isPlaying) return false;
    if (currentTimeOffsetMs >= sunSetOffsetMs) this.playTime = 0;
    this.update({ isPlaying: true, ...(this.playTime === 0 && { currentTimeOffsetMs: sunRiseOffsetMs }) });
    return true;
  }

  /** Returns whether it played. */
  pause(): boolean {
    if (!this.state.isPlaying) return false;
    this.update({ isPlaying: false });
    return true;
  }

  /** Goes on by this many milliseconds of playing. */
  step(delta: number): void {
    const { isPlaying, loop, sunRiseOffsetMs, sunSetOffsetMs, dayStartMs } = this.state;
    if (!isPlaying) return;
    this.playTime += delta;
    const fraction = Math.min(this.playTime / this.adjustedDuration, 1);
    const isOver = fraction > endFraction;
    if (isOver && loop) this.playTime = 0;
    const reached = Math.floor(sunRiseOffsetMs + fraction * (sunSetOffsetMs - sunRiseOffsetMs));
    const currentTimeOffsetMs = isOver ? (loop ? sunRiseOffsetMs : sunSetOffsetMs) : reached;
    this.provider.onTimeChanged?.(new Date(dayStartMs + currentTimeOffsetMs));
    this.update({ currentTimeOffsetMs, isPlaying: loop || !isOver });
  }

  /** Chooses another day and time. The sun goes there, also at night; the timeline stays in the daylight. */
  changeDate(date: Date): void {
    this.provider.setDateAndTime(date);
    const day = readDay(this.provider);
    const offset = Math.floor((date.getTime() - day.dayStartMs) / minute) * minute;
    this.provider.onTimeChanged?.(new Date(day.dayStartMs + offset));
    this.update({ ...day, currentTimeOffsetMs: clampToDaylight(offset, day) });
    this.playTime = this.getPlayTime();
  }

  /** Goes to another time of the day. */
  processSunTimeChange(sunTime: number): void {
    if (sunTime === this.state.currentTimeOffsetMs) return;
    const currentTimeOffsetMs = clampToDaylight(sunTime, this.state);
    this.provider.onTimeChanged?.(new Date(this.state.dayStartMs + currentTimeOffsetMs));
    this.update({ currentTimeOffsetMs });
    this.playTime = this.getPlayTime();
  }

  setSpeed(speed: number): void {
    this.update({ speed });
    this.playTime = this.getPlayTime();
  }

  setLoop(loop: boolean): void {
    this.update({ loop });
  }
}

type Daylight = Pick<SolarPlaybackState, "dayStartMs" | "sunRiseOffsetMs" | "sunSetOffsetMs">;

function readDay({ dayStartMs, sunrise, sunset }: SolarDataProvider): Daylight {
  return {
    dayStartMs,
    sunRiseOffsetMs: sunrise.getTime() - dayStartMs,
    sunSetOffsetMs: sunset.getTime() - dayStartMs,
  };
}

function clampToDaylight(offset: number, { sunRiseOffsetMs, sunSetOffsetMs }: Daylight): number {
  return Math.min(Math.max(offset, sunRiseOffsetMs), sunSetOffsetMs);
}
