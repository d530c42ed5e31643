import {
  type ComponentPropsWithRef,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgChevronLeft, SvgChevronLeftDouble, SvgChevronRight, SvgChevronRightDouble } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "./Button.tsx";
import { addDays, addMonths, getFirstWeekday, isInDateRange, isSameDay } from "./dates.ts";
import { TimePicker, type TimePickerProps } from "./TimePicker.tsx";
import "./DatePicker.css";

export interface DatePickerProps extends Omit<ComponentPropsWithRef<"div">, "onChange"> {
  readonly date?: Date;
  /** Called with the chosen day, or with start and end of the range as far as they are chosen. */
  readonly onChange?: (date: Date, endDate?: Date) => void;
  /** Chooses a first and a last day. */
  readonly enableRangeSelect?: boolean;
  readonly startDate?: Date;
  readonly endDate?: Date;
  readonly showTime?: boolean;
  readonly showDatesOutsideMonth?: boolean;
  readonly isDateDisabled?: (day: Date) => boolean;
  readonly dayProps?: ComponentPropsWithRef<"div">;
  /** Gives the chosen day the focus. */
  readonly setFocus?: boolean;
  readonly timePickerProps?: Omit<TimePickerProps, "date" | "onChange">;
}

/** A month of which a day is chosen, or a range of days. Arrow keys move by days and weeks, Page Up and Down by months. */
export function DatePicker({
  date,
  onChange,
  enableRangeSelect = false,
  startDate,
  endDate,
  showTime,
  showDatesOutsideMonth = true,
  isDateDisabled = () => false,
  dayProps,
  setFocus = false,
  timePickerProps,
  className,
  ...attributes
}: DatePickerProps) {
  const titleId = useId();
  const { translate } = useTranslation();
  const [range, setRange] = useState({ start: startDate, end: endDate });
  const [selected, setSelected] = useState(date);
  const [focused, setFocused] = useState(() => startDate ?? date ?? new Date());
  const time = date?.getTime();
  // biome-ignore lint/correctness/useExhaustiveDependencies: an equal date changes nothing
  useEffect(() => {
    setSelected(date);
    // Another date shows its month.
    if (date) setFocused((last) => (isSameDay(last, date) ? last : date));
  }, [time]);
  const wantsFocus = useRef(setFocus);
  const focusedCell = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the focus follows the focused day
  useEffect(() => {
    if (!wantsFocus.current) return;
    wantsFocus.current = false;
    const timer = setTimeout(() => focusedCell.current?.focus());
    return () => clearTimeout(timer);
  }, [focused]);

  const language = getTextLocale();
  const month = focused.getMonth();
  const firstOfMonth = new Date(focused.getFullYear(), month, 1);
  const offset = (firstOfMonth.getDay() - getFirstWeekday(language) + 7) % 7;
  const weeks = Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, weekday) => addDays(firstOfMonth, week * 7 + weekday - offset)),
  ).filter((days) => days.some((day) => day.getMonth() === month));

  const choose = (day: Date) => {
    if (isDateDisabled(day)) return;
    setFocused(day);
    if (!enableRangeSelect) {
      // The time of day stays.
      const next = new Date(selected ?? day);
      next.setFullYear(day.getFullYear(), day.getMonth(), day.getDate());
      setSelected(next);
      onChange?.(next);
      return;
    }
    const { start, end } = range;
    const next =
      start && !end ? (day < start ? { start: day, end: start } : { start, end: day }) : { start: day, end: undefined };
    setRange(next);
    onChange?.(next.start, next.end);
  };
  const pressKey = (event: KeyboardEvent) => {
    const targets: Readonly<Record<string, () => Date>> = {
      ArrowLeft: () => addDays(focused, -1),
      ArrowRight: () => addDays(focused, 1),
      ArrowUp: () => addDays(focused, -7),
      ArrowDown: () => addDays(focused, 7),
      PageUp: () => addMonths(focused, event.shiftKey ? -12 : -1),
      PageDown: () => addMonths(focused, event.shiftKey ? 12 : 1),
      Home: () => addDays(focused, 1 - focused.getDate()),
      End: () => addDays(addMonths(addDays(focused, 1 - focused.getDate()), 1), -1),
    };
    const target = targets[event.key]?.();
    if (target) {
      event.preventDefault();
      wantsFocus.current = true;
      setFocused(target);
    } else if (event.key === "Enter" || event.key === " ") {
      event.preventDefault();
      choose(focused);
    }
  };
  const turn = (months: number) => {
    const day = range.start ?? selected ?? new Date();
    setFocused(addMonths(day, getMonthsTo(day, focused) + months));
  };
  const turnButton = (label: string, icon: ReactNode, months: number) => (
    <IconButton styleType="borderless" size="small" label={label} onClick={() => turn(months)}>
      {icon}
    </IconButton>
  );
  const selection = enableRangeSelect ? range : { start: selected, end: selected };
  return (
    <div {...attributes} className={joinClasses("dxu-date-picker", className)}>
      <div className="dxu-calendar">
        <div className="dxu-calendar-month-year">
          {turnButton(translate("date.previousYear"), <SvgChevronLeftDouble />, -12)}
          {turnButton(translate("date.previousMonth"), <SvgChevronLeft />, -1)}
          <span id={titleId} aria-live="polite">
            {focused.toLocaleDateString(language, { month: "long", year: "numeric" })}
          </span>
          {turnButton(translate("date.nextMonth"), <SvgChevronRight />, 1)}
          {turnButton(translate("date.nextYear"), <SvgChevronRightDouble />, 12)}
        </div>
        <div className="dxu-calendar-weekdays" aria-hidden>
          {weeks[0].map((day) => (
            <div key={day.getDay()}>{day.toLocaleDateString(language, { weekday: "short" })}</div>
          ))}
        </div>
        <div role="listbox" tabIndex={-1} aria-labelledby={titleId} onKeyDown={pressKey}>
          {weeks.map((days) => (
            <div key={days[0].getTime()} role="presentation" className="dxu-calendar-week">
              {days.map((day) => {
                const dayClass = joinClasses(getDayClass(day, month, selection), dayProps?.className);
                const key = `${month}-${day.getTime()}`;
                const isOutside = day.getMonth() !== month;
                if (isOutside && !showDatesOutsideMonth) return <div key={key} className={dayClass} aria-hidden />;
                const isFocused = isSameDay(day, focused);
                return (
                  // biome-ignore lint/a11y/useKeyWithClickEvents: the list handles the keys
                  <div
                    {...dayProps}
                    key={key}
                    ref={isFocused ? focusedCell : undefined}
                    role="option"
                    tabIndex={isFocused ? 0 : -1}
                    aria-label={day.toLocaleDateString(language, { dateStyle: "full" })}
                    aria-selected={isSameDay(day, selection.start) || isSameDay(day, selection.end)}
                    aria-disabled={isDateDisabled(day) || undefined}
                    className={dayClass}
                    onClick={() => choose(day)}
                  >
                    {day.getDate().toLocaleString(language)}
                  </div>
                );
              })}
            </div>
          ))}
        </div>
      </div>
      {showTime && (
        <TimePicker
          {...timePickerProps}
          date={selected}
          onChange={(time) => {
            setSelected(time);
            onChange?.(time);
          }}
        />
      )}
    </div>
  );
}

function getMonthsTo(from: Date, to: Date): number {
  return (to.getFullYear() - from.getFullYear()) * 12 + to.getMonth() - from.getMonth();
}

interface DateRange {
  readonly start?: Date;
  readonly end?: Date;
}

/** Returns the one class that tells how a day looks. A single day is a range that ends where it starts. */
export function getDayClass(day: Date, month: number, { start, end }: DateRange): string {
  if (day.getMonth() !== month) return "dxu-calendar-day-outside-month";
  const isStart = isSameDay(day, start);
  const isEnd = isSameDay(day, end);
  const place =
    isStart && isEnd
      ? "-selected"
      : isStart
        ? "-range-start"
        : isEnd
          ? "-range-end"
          : isInDateRange(day, start, end)
            ? "-range"
            : "";
  return `dxu-calendar-day${place}${isSameDay(day, new Date()) ? "-today" : ""}`;
}
