/*
 * Shows a time of day as small text fields and reports each change as a whole new time. TimeField
 * keeps no time itself: it passes numbers down and calls `onTimeChange`, and its owner must hand
 * the new time back. NumberField and the period field decide what a key means, while KeyField
 * holds the unfinished text. That draft is dropped when a key was handled or the focus leaves, so
 * typed text counts only after Enter.
 */
import { type KeyboardEvent, useState } from "react";
import { TextInput } from "#ui/kit/input/Input.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";

export interface TimeSpec {
  /** From 0 to 23. */
  readonly hours: number;
  /**
   * From 0 to 59, like the seconds: the default range of NumberField.
   */
  readonly minutes: number;
  readonly seconds: number;
}

export interface TimeFieldProps {
  readonly time: TimeSpec;
  readonly onTimeChange: (time: TimeSpec) => void;
  /** Shows hours from 1 to 12, with a field for morning and afternoon. */
  readonly use12Hours?: boolean;
}

/** A time of day in fields: arrow keys count up and down, Enter takes what was typed. */
export function TimeField({ time, onTimeChange, use12Hours = false }: TimeFieldProps) {
  const { translate } = UiComponents.useTranslation();
  const { hours, minutes, seconds } = time;
  // Hours stay in the 24-hour form even when 12 are shown. Hour 0 shows as 12 and 19 as 7, and a
  // number from the field goes back into the same half of the day: 12 becomes 0 in the morning and
  // 12 in the afternoon.
  const isMorning = hours < 12;
  const setHours = (next: number) => onTimeChange({ ...time, hours: next });
  const words = [translate("time.am"), translate("time.pm")];
  const setPeriod = (wantsMorning: boolean) => {
    // Moves by 12 hours only when the half really changes, which keeps the hours from 0 to 23: 19
    // becomes 7, and a second request for the morning leaves it there.
    if (wantsMorning !== isMorning) setHours(hours + (wantsMorning ? -12 : 12));
  };
  const pressPeriodKey = (event: KeyboardEvent<HTMLInputElement>, typed: string) => {
    // Enter is judged by the trimmed text in the field, other keys by themselves.
    const isOneOf = (...texts: readonly string[]) => texts.includes(event.key === "Enter" ? typed.trim() : event.key);
    const isAm = event.key === "Enter" ? isOneOf("AM", "am", words[0]) : isOneOf("ArrowDown", "Home", "a", "A");
    const isPm = event.key === "Enter" ? isOneOf("PM", "pm", words[1]) : isOneOf("ArrowUp", "End", "p", "P");
    if (isAm || isPm) setPeriod(isAm);
    // Enter counts as handled even when the text is no known word, so the field goes back to the
    // current period.
    return isAm || isPm || event.key === "Enter";
  };
  return (
    <div className="components-time-field">
      <NumberField
        label={translate("time.hours")}
        value={use12Hours ? hours % 12 || 12 : hours}
        min={use12Hours ? 1 : 0}
        max={use12Hours ? 12 : 23}
        onChange={(value) => setHours(use12Hours ? (value % 12) + (isMorning ? 0 : 12) : value)}
      />
      :
      <NumberField
        label={translate("time.minutes")}
        value={minutes}
        onChange={(value) => onTimeChange({ ...time, minutes: value })}
      />
      :
      <NumberField
        label={translate("time.seconds")}
        value={seconds}
        onChange={(value) => onTimeChange({ ...time, seconds: value })}
      />
      {use12Hours && (
        <KeyField label={translate("time.period")} text={words[isMorning ? 0 : 1]} onKey={pressPeriodKey} />
      )}
    </div>
  );
}

interface NumberFieldProps {
  readonly label: string;
  readonly value: number;
  readonly min?: number;
  readonly max?: number;
  readonly onChange: (value: number) => void;
}

function NumberField({ label, value, min = 0, max = 59, onChange }: NumberFieldProps) {
  // Text that is not all digits becomes -1, which lies below the ranges used here. That and a
  // number out of range give the current value: 75 typed for minutes is ignored.
  const read = (text: string) => {
    const number = /^\s*\d+\s*$/.test(text) ? Number(text) : -1;
    return number >= min && number <= max ? number : value;
  };
  const pressKey = (event: KeyboardEvent, typed: string) => {
    // The arrows start from the current value, not from unfinished text, and wrap around at the
    // ends. Going up from 59 gives 0 without changing the hour.
    const targets: Readonly<Record<string, () => number>> = {
      ArrowDown: () => (value <= min ? max : value - 1),
      ArrowUp: () => (value >= max ? min : value + 1),
      Home: () => min,
      End: () => max,
      Enter: () => read(typed),
    };
    const target = targets[event.key]?.();
    if (target !== undefined && target !== value) onChange(target);
    // Tells whether the key has a meaning here, not whether the value changed, so that refused
    // text is also cleared after Enter.
    return target !== undefined;
  };
  return <KeyField label={label} text={String(value).padStart(2, "0")} onKey={pressKey} />;
}

interface KeyFieldProps {
  readonly label: string;
  readonly text: string;
  /** Returns whether it has handled the key. The field then shows its text again. */
  readonly onKey: (event: KeyboardEvent<HTMLInputElement>, typed: string) => boolean;
}

function KeyField({ label, text, onKey }: KeyFieldProps) {
  // The unfinished text, or undefined while the field shows `text`.
  const [typed, setTyped] = useState<string>();
  return (
    <TextInput
      size="small"
      aria-label={label}
      value={typed ?? text}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => setTyped(undefined)}
      onKeyDown={(event) => {
        // Keys that are not handled keep their normal effect, such as typing a digit. For handled
        // ones the default is prevented, so "a" in the period field switches to the morning
        // without being written.
        if (!onKey(event, typed ?? text)) return;
        event.preventDefault();
        setTyped(undefined);
      }}
    />
  );
}
