/*
 * Lets the user pick a time from one or more columns. An option is a whole `Date`, made from the
 * current time with some parts replaced, so a column hands its option to `choose` without knowing
 * which part it stands for. `choose` cuts it to the precision, keeps it and reports it. The chosen
 * time lives in the picker and follows `date`, while a column keeps only which option has the
 * focus.
 */
import { type ComponentPropsWithRef, type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { isHtmlElement } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import {
  cutToPrecision,
  defaultCombinedRenderer,
  isSameTime,
  type Meridiem,
  setMeridiem,
  type TimePrecision,
} from "./dates.ts";
import "./TimePicker.css";

export interface TimePickerProps extends Omit<ComponentPropsWithRef<"div">, "onChange"> {
  readonly date?: Date;
  readonly onChange?: (time: Date) => void;
  readonly precision?: TimePrecision;
  /** Hours from 1 to 12, with a column for morning and afternoon. */
  readonly use12Hours?: boolean;
  readonly hourStep?: number;
  readonly minuteStep?: number;
  readonly secondStep?: number;
  /** Shows all times in one column. */
  readonly useCombinedRenderer?: boolean;
  readonly combinedRenderer?: (date: Date, precision: TimePrecision) => ReactNode;
}

/** Chooses a time of day in columns. Arrow keys move in a column. */
export function TimePicker({
  date,
  onChange,
  precision = "minutes",
  use12Hours = false,
  hourStep = 1,
  minuteStep = 1,
  secondStep = 1,
  useCombinedRenderer = false,
  combinedRenderer = defaultCombinedRenderer,
  className,
  ...attributes
}: TimePickerProps) {
  const { translate } = useTranslation();
  const [selected, setSelected] = useState(date);
  // Dates are compared by identity here: an owner that makes a new `Date` at each rendering sets
  // the choice back to it each time.
  useEffect(() => setSelected(date), [date]);
  // Without a choice, options build on the current hour at minute 0, but `selected` stays
  // undefined, so nothing is marked as chosen.
  const time = selected ?? cutToPrecision(new Date(), "hours");
  const meridiem: Meridiem = time.getHours() < 12 ? "AM" : "PM";
  const choose = (next: Date) => {
    // With "minutes", hour 10 chosen at 9:30:45 becomes 10:30:00.
    const cut = cutToPrecision(next, precision);
    setSelected(cut);
    onChange?.(cut);
  };
  // Setters of `Date` change it in place, and `time` may be the very object the owner passed, so
  // changes go to a copy.
  const vary = (change: (copy: Date) => void): Date => {
    const copy = new Date(time);
    change(copy);
    return copy;
  };
  const write = (value: number) => value.toLocaleString(undefined, { minimumIntegerDigits: 2 });

  if (useCombinedRenderer) {
    // A part finer than the precision counts one step and so stays 0. With "minutes" and a
    // `minuteStep` of 30 there are 24 × 2 × 1 = 48 times.
    const counts = [
      24 / hourStep,
      precision === "hours" ? 1 : 60 / minuteStep,
      precision === "seconds" ? 60 / secondStep : 1,
    ];
    const times = listSteps(counts[0]).flatMap((hour) =>
      listSteps(counts[1]).flatMap((minute) =>
        listSteps(counts[2]).map((second) =>
          vary((copy) => copy.setHours(hour * hourStep, minute * minuteStep, second * secondStep, 0)),
        ),
      ),
    );
    return (
      <div {...attributes} className={joinClasses("dxu-time-picker", className)}>
        <TimeColumn
          label={translate("date.time")}
          options={times}
          isSelected={(option) => isSameTime(option, selected, precision)}
          onChoose={choose}
        >
          {(option) => combinedRenderer(option, precision)}
        </TimeColumn>
      </div>
    );
  }
  // With 12 hours the column holds 0 to 11; 0 is written as 12, and 12 is added in the afternoon.
  // At 21:30 the option written 10 is therefore 22:30.
  const hours = listSteps((use12Hours ? 12 : 24) / hourStep).map((hour) => hour * hourStep);
  return (
    <div {...attributes} className={joinClasses("dxu-time-picker", className)}>
      <TimeColumn
        label={translate("date.hours")}
        options={hours.map((hour) => vary((copy) => copy.setHours(hour + (use12Hours && meridiem === "PM" ? 12 : 0))))}
        isSelected={(option) => isSameTime(option, selected, "hours", use12Hours ? meridiem : undefined)}
        onChoose={choose}
      >
        {(option) => write(use12Hours ? option.getHours() % 12 || 12 : option.getHours())}
      </TimeColumn>
      {precision !== "hours" && (
        <TimeColumn
          label={translate("date.minutes")}
          options={listSteps(60 / minuteStep).map((minute) => vary((copy) => copy.setMinutes(minute * minuteStep)))}
          isSelected={(option) => option.getMinutes() === selected?.getMinutes()}
          onChoose={choose}
        >
          {(option) => write(option.getMinutes())}
        </TimeColumn>
      )}
      {precision === "seconds" && (
        <TimeColumn
          label={translate("date.seconds")}
          options={listSteps(60 / secondStep).map((second) => vary((copy) => copy.setSeconds(second * secondStep)))}
          isSelected={(option) => option.getSeconds() === selected?.getSeconds()}
          onChoose={choose}
        >
          {(option) => write(option.getSeconds())}
        </TimeColumn>
      )}
      {use12Hours && (
        <TimeColumn
          label={translate("date.meridiem")}
          options={[setMeridiem(time, "AM"), setMeridiem(time, "PM")]}
          isSelected={(option) => selected !== undefined && option.getHours() < 12 === selected.getHours() < 12}
          onChoose={choose}
        >
          {(option) => (option.getHours() < 12 ? "AM" : "PM")}
        </TimeColumn>
      )}
    </div>
  );
}

/**
 * Rounds up, so that a step that doesn't divide evenly keeps its last value: 60 / 25 = 2.4 gives
 * 0, 1 and 2, hence the minutes 0, 25 and 50.
 */
function listSteps(count: number): number[] {
  return Array.from({ length: Math.ceil(count) }, (_, step) => step);
}

interface TimeColumnProps {
  readonly label: string;
  readonly options: readonly Date[];
  readonly isSelected: (option: Date) => boolean;
  readonly onChoose: (option: Date) => void;
  readonly children: (option: Date) => ReactNode;
}

/**
 * A list box with a single tab stop. Arrow keys, Home and End only move the focus; Enter, the
 * space bar or a click chooses.
 */
function TimeColumn({ label, options, isSelected, onChoose, children }: TimeColumnProps) {
  const list = useRef<HTMLDivElement>(null);
  const selectedIndex = options.findIndex(isSelected);
  const [focusedIndex, setFocusedIndex] = useState<number>();
  // The focused option, else the selected one, else the first: `findIndex` gives -1 when none is
  // selected.
  const stop = Math.max(focusedIndex ?? selectedIndex, 0);
  // With nothing selected the index is -1, no child is found, and the column stays where it is.
  useEffect(() => {
    const { current } = list;
    const item = current?.children[selectedIndex];
    // Not `scrollIntoView`: it would scroll the page too.
    if (current && isHtmlElement(item)) current.scrollTop = item.offsetTop - current.clientHeight / 2 + 13;
  }, [selectedIndex]);
  const pressKey = (event: KeyboardEvent) => {
    const last = options.length - 1;
    const targets: Readonly<Record<string, number>> = {
      ArrowDown: Math.min(stop + 1, last),
      ArrowUp: Math.max(stop - 1, 0),
      Home: 0,
      End: last,
    };
    const target = targets[event.key];
    if (target !== undefined) {
      setFocusedIndex(target);
      // Finds the option by its index, so the options must remain the only children of the list,
      // in the same order.
      (list.current?.children[target] as HTMLElement | undefined)?.focus();
    } else if (event.key === "Enter" || event.key === " ") onChoose(options[stop]);
    else return;
    // Other keys have returned by now. Without this, the arrows and the space bar would scroll as
    // well.
    event.preventDefault();
  };
  return (
    <div
      ref={list}
      role="listbox"
      tabIndex={-1}
      aria-label={label}
      className="dxu-time"
      onKeyDown={pressKey}
      onBlur={({ currentTarget, relatedTarget }) => {
        // React's blur event bubbles, so it comes from moves between options too. Once the focus
        // leaves the list, the tab stop goes back to the selected option.
        if (!currentTarget.contains(relatedTarget)) setFocusedIndex(undefined);
      }}
    >
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the list handles the keys
        <div
          key={option.getTime()}
          role="option"
          tabIndex={index === stop ? 0 : -1}
          aria-selected={index === selectedIndex}
          onClick={() => onChoose(option)}
        >
          {children(option)}
        </div>
      ))}
    </div>
  );
}
