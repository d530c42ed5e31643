/*
 * Lays timelines over a viewport, one for each data provider that its hooks return and that the
 * options don't turn off. Schedule and analysis show at once, while the sun's timeline waits for
 * its button. Each timeline is keyed by its provider, so a new provider mounts a new timeline that
 * takes its starting state from it. Changes that people make go back to the provider through
 * callbacks.
 */
import { useState } from "react";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { useMarkup } from "#ui/bars/markup/useMarkup.ts";
import { SvgSun } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import type { BaseTimelineDataProvider } from "#ui/view/timeline/BaseTimelineDataProvider.ts";
import { SolarTimeline } from "#ui/view/timeline/SolarTimeline.tsx";
import { TimelineComponent } from "#ui/view/timeline/TimelineComponent.tsx";
import {
  useAnalysisAnimationDataProvider,
  useScheduleAnimationDataProvider,
  useSolarDataProvider,
} from "./timelineProviders.ts";
import "./DefaultViewOverlay.css";

/** Which timelines lie over a view that has something to play; all unless one is `false`. */
export interface ViewOverlayFeatureOptions {
  readonly defaultViewOverlay?: {
    readonly enableScheduleAnimationViewOverlay?: boolean;
    readonly enableAnalysisTimelineViewOverlay?: boolean;
    readonly enableSolarTimelineViewOverlay?: boolean;
  };
}

export interface DefaultViewOverlayProps {
  readonly viewport: ScreenViewport;
  readonly featureOptions?: ViewOverlayFeatureOptions;
}

/** Plays what a view has: its schedule, the results of an analysis, or the course of the sun behind a button. */
export function DefaultViewOverlay({ viewport, featureOptions }: DefaultViewOverlayProps) {
  const { translate } = useTranslation();
  // Without options each flag is `undefined`, which passes the `!== false` tests below, so
  // everything is on by default.
  const wanted = featureOptions?.defaultViewOverlay ?? {};
  const schedule = useScheduleAnimationDataProvider(viewport);
  const analysis = useAnalysisAnimationDataProvider(viewport);
  const sun = useSolarDataProvider(viewport);
  // Held here and not in the timeline, so the sun stays open when a new provider remounts its
  // timeline.
  const [isSunOpen, setSunOpen] = useState(false);
  // The last hook comes before the early return, because React needs the same hooks on every
  // render. The component stays mounted during markup, so `isSunOpen` outlasts it.
  const markup = useMarkup();
  // It would hide what people draw.
  if (markup?.vp === viewport) return null;
  const hasSun = sun !== undefined && wanted.enableSolarTimelineViewOverlay !== false;
  return (
    <div className="uifw-view-overlay">
      <div className="timelines">
        {schedule && wanted.enableScheduleAnimationViewOverlay !== false && (
          <ProvidedTimeline key={getKey(schedule)} dataProvider={schedule} />
        )}
        {analysis && wanted.enableAnalysisTimelineViewOverlay !== false && (
          <ProvidedTimeline key={getKey(analysis)} dataProvider={analysis} />
        )}
        {hasSun && isSunOpen && <SolarTimeline key={getKey(sun)} dataProvider={sun} />}
      </div>
      {hasSun && (
        <IconButton
          className="uifw-sun-button"
          label={translate("viewOverlay.sun")}
          aria-pressed={isSunOpen}
          onClick={() => setSunOpen(!isSunOpen)}
        >
          <SvgSun />
        </IconButton>
      )}
    </div>
  );
}

/**
 * Held weakly, so that a key doesn't keep the provider of a former view in memory.
 */
const keys = new WeakMap<BaseTimelineDataProvider, number>();
let keyCount = 0;

/** Returns a key for the timeline of a provider. Each view has its own, which begins at the time of that view. */
function getKey(provider: BaseTimelineDataProvider): number {
  // The first key is 0, which `||` would take for a missing one and replace on the next render.
  // The counter moves on only for a provider without a key.
  const key = keys.get(provider) ?? keyCount++;
  keys.set(provider, key);
  return key;
}

function ProvidedTimeline({ dataProvider }: { readonly dataProvider: BaseTimelineDataProvider }) {
  // Without a duration the total and the start are both 0. Otherwise the fraction is scaled to it:
  // 0.25 of a duration of 20000 starts at 5000.
  const { duration = 0, loop } = dataProvider.getSettings();
  const { start, end } = dataProvider.dateRange ?? {};
  return (
    <TimelineComponent
      totalDuration={duration}
      initialDuration={dataProvider.animationFraction * duration}
      startDate={start}
      endDate={end}
      timeZoneOffset={60 * dataProvider.timeZoneOffset}
      markDate={{}}
      repeat={loop}
      onChange={(fraction) => dataProvider.onAnimationFractionChanged(fraction)}
      onSettingsChange={(settings) => dataProvider.onPlaybackSettingChanged(settings)}
    />
  );
}
