/*
 * Plays a position along a span of time and shows it as a date or a duration, with a rail to move
 * it and a menu for repeat and speed. Frames and the rail both go through `updateCurrentDuration`,
 * which clamps the position, stores it and reports it as a fraction. A speed is nothing but
 * another total duration, at which the fraction played stays the same. The position is kept twice:
 * in a ref, from which the next change is worked out, and in state, from which the component is
 * drawn.
 */
import { useEffect, useRef, useState } from "react";
import { useUnreactiveCallback } from "#ui/kit/foundation/lifecycleHooks.ts";
import { SvgMoreVertical } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { DropdownMenu } from "#ui/kit/overlay/DropdownMenu.tsx";
import { MenuDivider } from "#ui/kit/overlay/Menu.tsx";
import { MenuItem } from "#ui/kit/overlay/MenuItem.tsx";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
import type { PlaybackSettings } from "./BaseTimelineDataProvider.ts";
import { PlayButton } from "./PlayButton.tsx";
import { TimelineRail } from "./TimelineRail.tsx";
import {
  formatDate,
  formatDuration,
  formatTime,
  generateToolTipText,
  getDateMarker,
  interpolateDates,
  markDateInTimelineRange,
  type TimelineDateMarkerProps,
} from "./timelineTexts.tsx";
import { useAnimation } from "./useAnimation.ts";
import "./TimelineComponent.css";

export interface TimelineComponentProps {
  /** How long one playback takes, in milliseconds. */
  readonly totalDuration: number;
  /** Where it begins, in milliseconds. */
  readonly initialDuration?: number;
  /** The dates that the rail shows. Without them it shows durations. */
  readonly startDate?: Date;
  /**
   * Both dates are needed: with just one of them the component shows durations.
   */
  readonly endDate?: Date;
  /** Shows times of day beside dates. */
  readonly showTime?: boolean;
  /** East of UTC, in minutes. */
  readonly timeZoneOffset?: number;
  readonly markDate?: TimelineDateMarkerProps;
  /** Whether it starts again at the end, until people choose otherwise. */
  readonly repeat?: boolean;
  /** Called with the position, from 0 to 1. */
  readonly onChange?: (fraction: number) => void;
  /**
   * Gets just the setting that changed, either the duration or the loop. A new `totalDuration`
   * from the owner is reported here as well.
   */
  readonly onSettingsChange?: (settings: PlaybackSettings) => void;
  readonly onPlayPause?: (isPlaying: boolean) => void;
}

/**
 * Each divides the duration at normal speed: 20 seconds become 80 at 0.25 and 5 at 4.
 */
const speeds = [0.25, 0.5, 1, 2, 4] as const;

/** Plays an animation that runs over a span of time. */
export function TimelineComponent({
  totalDuration: givenDuration,
  initialDuration = 0,
  startDate,
  endDate,
  showTime = false,
  timeZoneOffset = 0,
  markDate,
  repeat = false,
  onChange,
  onSettingsChange,
  onPlayPause,
}: TimelineComponentProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  // Later changes of `initialDuration` have no effect, whereas those of `totalDuration` are taken
  // over by the effect below.
  const [durations, setDurations] = useState({
    total: givenDuration,
    current: Math.min(initialDuration, givenDuration),
  });
  // Frames may follow each other faster than the bar is drawn.
  const latest = useRef(durations);
  /** The duration at normal speed. */
  const [baseDuration, setBaseDuration] = useState(givenDuration);
  const [isPlaying, setPlaying] = useState(false);
  const [loop, setLoop] = useState(repeat);

  // The ref is written at once, the state at the next render. A second frame before that render
  // then adds to the new position instead of the old one.
  const change = (total: number, current: number) => {
    latest.current = { total, current };
    setDurations(latest.current);
  };
  const updateTotalDuration = (newTotal: number) => {
    const { total, current } = latest.current;
    if (newTotal === total) return;
    // Keeps the part that was played: 5 of 20 seconds become 2.5 of 10. As the fraction stays the
    // same, `onChange` isn't called.
    change(newTotal, getFraction(current, total) * newTotal);
    onSettingsChange?.({ duration: newTotal });
  };
  const takeGivenDuration = useUnreactiveCallback((duration: number) => {
    // The owner may only hand back what it was given.
    if (duration === latest.current.total) return;
    // Reached only by a duration that differs from the current one. If speed 2 turned 20 seconds
    // into 10 and the owner passes the 10 back, the base has to stay 20, or the speeds would be
    // counted from 10.
    setBaseDuration(duration);
    updateTotalDuration(duration);
  });
  useEffect(() => takeGivenDuration(givenDuration), [givenDuration, takeGivenDuration]);
  const updateCurrentDuration = (duration: number) => {
    const { total, current } = latest.current;
    const clamped = Math.min(Math.max(duration, 0), total);
    // Spares the owner calls without a change. It also keeps a total of 0 from the division below,
    // as long as the position is 0 too.
    if (clamped === current) return;
    change(total, clamped);
    onChange?.(clamped / total);
  };
  const play = (plays: boolean) => {
    // Without a duration there is nothing to play, and the owner isn't told of a start.
    if (plays && latest.current.total === 0) return;
    // At the end it starts again.
    if (plays && latest.current.current >= latest.current.total) updateCurrentDuration(0);
    setPlaying(plays);
    // Called for the button and also when the playback stops by itself at the end.
    onPlayPause?.(plays);
  };
  useAnimation(({ delta }) => {
    // Read before the update, because the check for the end below needs the position from before
    // this frame.
    const { total, current } = latest.current;
    const next = current + delta;
    // Looping keeps what runs over the end: 19,990 plus 16 of 20,000 goes on at 6. A total of 0 is
    // left out, since the remainder would be NaN.
    updateCurrentDuration(loop && next >= total && total > 0 ? next % total : next);
    // Stops in the frame that reaches the end. A further frame before the next render finds the
    // position at the total and doesn't report the stop again.
    if (!loop && next >= total && current < total) play(false);
  }, isPlaying);

  const { total: totalDuration, current: currentDuration } = durations;
  const hasDates = startDate !== undefined && endDate !== undefined;
  const date = hasDates ? interpolateDates(startDate, endDate, getFraction(currentDuration, totalDuration)) : undefined;
  // A marker outside the dates is left out, so its place on the rail stays between 0 and 1.
  const isMarked = hasDates && markDate && markDateInTimelineRange(markDate, startDate, endDate);
  const changeLoop = () => {
    setLoop(!loop);
    onSettingsChange?.({ loop: !loop });
  };
  return (
    <div className="timeline-component-container">
      <div className="timeline-component">
        <PlayButton isPlaying={isPlaying} onPlay={() => play(true)} onPause={() => play(false)} />
        <div className="time-container">
          {date && <span className="timeline-date">{formatDate(date, timeZoneOffset)}</span>}
          {(!date || showTime) && (
            <span className="timeline-time">
              {date ? formatTime(date, timeZoneOffset) : formatDuration(currentDuration)}
            </span>
          )}
        </div>
        <TimelineRail
          label={translate("timeline.position")}
          min={0}
          max={totalDuration}
          step={1}
          value={currentDuration}
          onChange={updateCurrentDuration}
          getTooltipText={(percent) =>
            generateToolTipText(showTime, percent, 0, totalDuration, startDate, endDate, timeZoneOffset)
          }
          markDate={isMarked ? getDateMarker(markDate, startDate, endDate) : undefined}
        />
        <span className="timeline-duration-time">{formatDuration(totalDuration)}</span>
        <DropdownMenu
          placement="top-end"
          aria-label={translate("timeline.settings")}
          menuItems={[
            <MenuItem key="repeat" isSelected={loop} onClick={changeLoop}>
              {translate("timeline.repeat")}
            </MenuItem>,
            <MenuDivider key="divider" />,
            ...speeds.map((speed) => (
              <MenuItem
                key={speed}
                isSelected={totalDuration === baseDuration / speed}
                onClick={() => updateTotalDuration(baseDuration / speed)}
              >
                {translate("timeline.speed", { speed: speed.toLocaleString() })}
              </MenuItem>
            )),
          ]}
        >
          <IconButton styleType="borderless" label={translate("timeline.settings")}>
            <SvgMoreVertical />
          </IconButton>
        </DropdownMenu>
      </div>
    </div>
  );
}

/** An owner that is still loading may have no duration yet. */
function getFraction(current: number, total: number): number {
  // 0 divided by 0 would be NaN, which would get into the date shown and, once a duration arrives,
  // into the position.
  return total === 0 ? 0 : current / total;
}
