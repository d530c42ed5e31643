import { useEffect, useState } from "react";
import type { WeatherOptions } from "#clients/site/siteRecords.ts";
import { useMapSelector, useSiteMap } from "#features/provisioning/sitemap/SiteMapContext.ts";
import { useSiteMapTranslation } from "#features/provisioning/sitemap/siteMapTexts.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { SvgPause, SvgPlay } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { Select } from "#ui/kit/input/Select.tsx";
import { advance, parseTimeRange, readFrames } from "./frames.ts";
import type { WeatherLayer } from "./WeatherLayer.ts";
import { WeatherLegend } from "./WeatherLegend.tsx";
import type { WeatherUnitSystem } from "./weatherUnits.ts";
import "./WeatherControls.css";

/** The kinds of weather that the map service knows. */
const weatherSubLayers = ["radar", "temperature"] as const;
export type WeatherSubLayer = (typeof weatherSubLayers)[number];

/** Milliseconds between two steps of the animation, and how far one goes. */
const [interval, step] = [700, 600_000];

export interface WeatherControlsProps {
  readonly unitSystem: WeatherUnitSystem;
  /** The IANA name of the time zone in which times are shown. */
  readonly timeZone?: string;
  /** The kind of weather that people see first, also when this changes. The radar unless given. */
  readonly settingsContext?: WeatherSubLayer;
}

/** Plays the weather, and says what its colours mean. Shown while the layer is. */
export function WeatherControls(props: WeatherControlsProps) {
  const weather = useMapSelector((state) => state.weather);
  const isVisible = useMapSelector(({ layers }) =>
    layers.some(({ type, isVisible }) => type === "weather" && isVisible),
  );
  return weather && isVisible ? <Player key={props.settingsContext} weather={weather} {...props} /> : null;
}

function Player({
  weather,
  unitSystem,
  timeZone,
  settingsContext = "radar",
}: WeatherControlsProps & { readonly weather: WeatherLayer }) {
  const { translate } = useSiteMapTranslation();
  const [subLayer, setSubLayer] = useState(settingsContext);
  const options = useWeatherOptions(subLayer);
  const range = parseTimeRange(readFrames(options?.animationUrls ?? []));
  const [start = 0, end = 0] = range ?? [];
  const [isPlaying, setPlaying] = useState(false);
  const [time, setTime] = useState(0);
  useEffect(() => {
    if (!options) return;
    weather.setOptions(options);
    // The present first: it lies between what was and what is forecast.
    setTime(Math.min(Math.max(Date.now(), start), end));
  }, [weather, options, start, end]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another kind of weather has other pictures for the same time
  useEffect(() => weather.showTime(time), [weather, options, time]);
  useEffect(() => {
    if (!isPlaying || start === end) return;
    const timer = setInterval(() => setTime((before) => advance(before, step, [start, end], true)), interval);
    return () => clearInterval(timer);
  }, [isPlaying, start, end]);
  const format = (value: number) =>
    new Intl.DateTimeFormat(getTextLocale(), {
      hour: "numeric",
      minute: "2-digit",
      timeZone,
    }).format(value);
  const now = Date.now();
  return (
    <section className="mapls-float mapls-weather" aria-label={translate("layerTypes.weather")}>
      <Select
        aria-label={translate("weather.kind")}
        className="mapls-weather-kind"
        value={subLayer}
        options={weatherSubLayers.map((value) => ({ value, label: translate(`weather.kinds.${value}`) }))}
        onChange={setSubLayer}
      />
      <IconButton
        styleType="borderless"
        label={translate(isPlaying ? "weather.pause" : "weather.play")}
        disabled={!range}
        onClick={() => setPlaying(!isPlaying)}
      >
        {isPlaying ? <SvgPause /> : <SvgPlay />}
      </IconButton>
      {range && (
        <div className="mapls-media-timeline">
          <span className="mapls-media-label">{format(start)}</span>
          <span className="mapls-media-track">
            <input
              type="range"
              aria-label={translate("weather.time")}
              aria-valuetext={format(time)}
              min={start}
              max={end}
              step={step}
              value={time}
              onChange={({ target }) => setTime(Number(target.value))}
            />
            {now > start && now < end && (
              <span
                className="mapls-media-timeline-current-time-marker"
                title={translate("weather.now")}
                style={{ left: `${((now - start) / (end - start)) * 100}%` }}
              />
            )}
          </span>
          <span className="mapls-media-label">{format(end)}</span>
        </div>
      )}
      {options && <WeatherLegend options={options} unitSystem={unitSystem} />}
    </section>
  );
}

/** Returns the options of the present kind of weather. Earlier ones stay until they are loaded, or if they can't be. */
function useWeatherOptions(subLayer: WeatherSubLayer): WeatherOptions | undefined {
  const { site, daxelId } = useSiteMap();
  const [options, setOptions] = useState<WeatherOptions>();
  useEffect(() => {
    const controller = new AbortController();
    site.getWeather(daxelId, subLayer, controller.signal).then(
      (loaded) => {
        if (!controller.signal.aborted) setOptions(loaded);
      },
      () => {},
    );
    return () => controller.abort();
  }, [site, daxelId, subLayer]);
  return options;
}
