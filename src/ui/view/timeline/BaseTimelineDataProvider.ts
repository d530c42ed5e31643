import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";

export interface PlaybackSettings {
  /** How long one playback takes, in milliseconds. */
  readonly duration?: number;
  /** Whether it starts again at the end. */
  readonly loop?: boolean;
}

/** Tells a timeline what there is to play, and has a view follow it. */
export abstract class BaseTimelineDataProvider {
  supportsTimelineAnimation = false;
  /** Where the animation is, from 0 to 1. */
  animationFraction = 0;
  /** How far the clocks by which people read the dates are east of UTC, in hours. */
  readonly timeZoneOffset: number = 0;
  protected readonly viewport: ScreenViewport | undefined;
  private settings: PlaybackSettings = {};

  constructor(viewport?: ScreenViewport) {
    this.viewport = viewport;
  }

  /** The dates that the timeline begins and ends with, for an animation of something that has some. */
  get dateRange(): { readonly start: Date; readonly end: Date } | undefined {
    return undefined;
  }

  getSettings(): PlaybackSettings {
    return this.settings;
  }

  updateSettings(settings: PlaybackSettings): void {
    this.settings = { ...this.settings, ...settings };
  }

  /** Resolves to whether there is something to play. */
  abstract loadTimelineData(): Promise<boolean>;

  onAnimationFractionChanged(fraction: number): void {
    this.animationFraction = fraction;
  }

  onPlaybackSettingChanged(settings: PlaybackSettings): void {
    this.updateSettings(settings);
  }
}
