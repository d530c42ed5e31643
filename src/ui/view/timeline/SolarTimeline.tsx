/*
 * Draws the controls that play the sun through a day: a play button, a rail from sunrise to
 * sunset, a calendar for day and time, and a popover with settings. A SolarPlayback holds the
 * state. The controls call its methods, it sends new times of the sun to the provider, and its
 * listeners have the components drawn again. Times are kept as milliseconds from the beginning of
 * the day and become dates when they are written. The shadow color goes straight to the provider,
 * past the playback.
 */
import { useState, useSyncExternalStore } from "react";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SvgMoreVertical } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ToggleSwitch } from "#ui/kit/input/Checkbox.tsx";
import { ColorPicker } from "#ui/kit/input/ColorPicker.tsx";
import { ColorValue } from "#ui/kit/input/ColorValue.ts";
import { DatePicker } from "#ui/kit/input/DatePicker.tsx";
import { LabelledSelectField } from "#ui/kit/input/LabelledSelect.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { adjustDateToTimezone } from "#ui/property/text/dateTexts.ts";
import { writesHalfDays } from "#ui/property/text/userLocale.ts";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import { CalendarButton } from "./CalendarButton.tsx";
import { PlayButton } from "./PlayButton.tsx";
import { SolarPlayback } from "./SolarPlayback.ts";
import type { SolarDataProvider } from "./SolarTimelineDataProvider.ts";
import { TimelineRail } from "./TimelineRail.tsx";
import { formatDate, formatTime } from "./timelineTexts.tsx";
import { useAnimation } from "./useAnimation.ts";
import "./TimelineComponent.css";
import "./SolarTimeline.css";

export interface SolarTimelineProps {
  readonly dataProvider: SolarDataProvider;
  /** How long a day plays at speed 1, in milliseconds. */
  readonly duration?: number;
  /**
   * When absent or 0, SolarPlayback takes its own default, as it does for the duration.
   */
  readonly speed?: number;
  /**
   * Called when a press of the button really changes something: `play` and `pause` return false if
   * there was nothing to do, and then the call is skipped.
   */
  readonly onPlayPause?: (isPlaying: boolean) => void;
}

/**
 * The speeds offered in the settings. They divide the duration: a day of 40 seconds at speed 1
 * takes 5 at speed 8.
 */
const speeds = [1, 2, 4, 8];
const minute = 60_000;

/** Plays the sun and its shadows from sunrise to sunset of a day. */
export function SolarTimeline({ dataProvider, duration, speed, onPlayPause }: SolarTimelineProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  // Made once, at the first render, so that the position survives later ones. A provider, duration
  // or speed that is passed afterwards doesn't reach it.
  const [playback] = useState(() => new SolarPlayback(dataProvider, duration, speed));
  // Both functions are fields of the playback and stay the same between renders, so React needn't
  // subscribe anew. The state is an object that is replaced at a change and never altered, by
  // which React sees whether to draw.
  const state = useSyncExternalStore(playback.subscribe, playback.getState);
  const { dayStartMs, sunRiseOffsetMs, sunSetOffsetMs, currentTimeOffsetMs, isPlaying } = state;
  // A frame that still arrives after a pause does no harm, since `step` does nothing unless it
  // plays.
  useAnimation(({ delta }) => playback.step(delta), isPlaying);

  // The provider counts in hours, the texts and the calendar in minutes: -5 becomes -300.
  const offset = dataProvider.timeZoneOffset * 60;
  // The time shown, which is kept within daylight. If 22:30 is chosen and the sun sets at 18:00,
  // the button and the calendar say 18:00 while the sun is sent to 22:30.
  const current = new Date(dayStartMs + currentTimeOffsetMs);
  const writeTime = (sunTime: number) => formatTime(new Date(dayStartMs + sunTime), offset);
  return (
    <div className="solar-timeline-container">
      <div className="solar-timeline-wrapper">
        <div className="solar-timeline-start">
          <PlayButton
            isPlaying={isPlaying}
            onPlay={() => playback.play() && onPlayPause?.(true)}
            onPause={() => playback.pause() && onPlayPause?.(false)}
          />
          <span className="timeline-time">{writeTime(sunRiseOffsetMs)}</span>
        </div>
        <div className="solar-timeline">
          <TimelineRail
            label={translate("solartimeline.position")}
            min={sunRiseOffsetMs}
            max={sunSetOffsetMs}
            step={minute}
            value={currentTimeOffsetMs}
            onChange={(sunTime) => playback.processSunTimeChange(sunTime)}
            getTooltipText={(percent) => writeTime(sunRiseOffsetMs + percent * (sunSetOffsetMs - sunRiseOffsetMs))}
          />
        </div>
        <div className="solar-timeline-end">
          <span className="timeline-time">{writeTime(sunSetOffsetMs)}</span>
          <Popover
            applyBackground
            placement="top-end"
            aria-label={translate("solartimeline.dateTime")}
            content={
              <DatePicker
                showTime
                timePickerProps={{ use12Hours: writesHalfDays() }}
                setFocus
                date={adjustDateToTimezone(current, offset)}
                onChange={(date) => playback.changeDate(fromClock(date, offset))}
              />
            }
          >
            <CalendarButton>
              {formatDate(current, offset)} {writeTime(currentTimeOffsetMs)}
            </CalendarButton>
          </Popover>
          <SolarSettings dataProvider={dataProvider} playback={playback} />
        </div>
      </div>
    </div>
  );
}

/** Returns the moment at which clocks `offset` minutes east of UTC show the local fields of a date. */
function fromClock(date: Date, offset: number): Date {
  // The picked date carries the clock time in the fields of the browser's own zone. Reading them
  // as if they were UTC takes that zone out, and seconds are dropped.
  const time = Date.UTC(date.getFullYear(), date.getMonth(), date.getDate(), date.getHours(), date.getMinutes());
  // Clocks in the east are ahead, so the offset is taken away: 14:30 at 120 minutes east is 12:30
  // UTC.
  return new Date(time - offset * minute);
}

interface SolarSettingsProps {
  readonly dataProvider: SolarDataProvider;
  readonly playback: SolarPlayback;
}

/**
 * Loop and speed are read from the playback and changed through it, so the rail and this popover
 * share one state.
 */
function SolarSettings({ dataProvider, playback }: SolarSettingsProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  const { speed, loop } = useSyncExternalStore(playback.subscribe, playback.getState);
  // The provider tells nobody when its color changes. This copy has the picker drawn again, and
  // takes the provider's color at the first render only.
  const [shadowColor, setShadowColor] = useState(dataProvider.shadowColor);
  return (
    <Popover
      applyBackground
      placement="top-end"
      aria-label={translate("timeline.settings")}
      className="solar-timeline-settings"
      content={
        <>
          <ToggleSwitch
            label={translate("timeline.repeat")}
            checked={loop}
            onChange={({ target }) => playback.setLoop(target.checked)}
          />
          <LabelledSelectField<number>
            label={translate("timeline.speedLabel")}
            options={speeds.map((value) => ({ value, label: translate("timeline.speed", { speed: value }) }))}
            value={speed}
            onChange={(value) => playback.setSpeed(value)}
          />
          <fieldset>
            <legend>{translate("solartimeline.shadowColor")}</legend>
            <ColorPicker
              selectedColor={ColorValue.fromTbgr(shadowColor.tbgr)}
              onChange={(picked) => {
                const color = ColorDef.fromTbgr(picked.toTbgr());
                setShadowColor(color);
                // SolarTimelineDataProvider has a setter here, which puts the color into the
                // shadow settings of a 3d view.
                dataProvider.shadowColor = color;
              }}
            />
          </fieldset>
        </>
      }
    >
      <IconButton styleType="borderless" label={translate("timeline.settings")}>
        <SvgMoreVertical />
      </IconButton>
    </Popover>
  );
}
