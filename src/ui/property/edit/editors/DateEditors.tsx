/*
 * Edits dates with a button that opens a calendar. `DateTimeEditor` translates between the kept
 * value, where a plain day is midnight in UTC, and the local date that `DateInput` shows, and
 * commits when the calendar closes. `DateInput` closes by itself after a chosen day unless it also
 * offers a time.
 */
import { useEffect, useState } from "react";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { DatePicker } from "#ui/kit/input/DatePicker.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { isDay } from "#ui/property/convert/DateTypeConverters.ts";
import type { EditorMetadata, EditorProps } from "#ui/property/edit/EditorSpec.ts";
import type { DateEditorValue } from "#ui/property/edit/EditorValue.ts";
import { adjustDateToTimezone } from "#ui/property/text/dateTexts.ts";
import { getUserLocale, writesHalfDays } from "#ui/property/text/userLocale.ts";

type DateEditorProps = EditorProps<EditorMetadata, DateEditorValue>;

/**
 * A day without a time is kept as its first moment in UTC, wherever people are. A first value is a day, until people give it
 * a time.
 */
export function DateTimeEditor({ metadata, value, onChange, commit, cancel: _, ...props }: DateEditorProps) {
  // These states hold what was true at the first draw. The first choice gives the editor a value,
  // and computed anew, `isNew` would then turn false and the day would be taken for a moment with
  // a time.
  const [isNew] = useState(!value);
  const [hasNoTime] = useState(() => value && isDay(value.value));
  const [today] = useState(() => startDay(new Date()));
  const [chosen, setChosen] = useState(today);
  const wantsDay = hasNoTime || metadata.type === "date";
  const isWholeDay = (date: Date) => wantsDay || (isNew && date.getTime() === startDay(date).getTime());
  // The local parts are moved to UTC: 24 December, 0:00 local time, is kept as 24 December, 0:00
  // UTC.
  const toKept = (date: Date) =>
    isWholeDay(date) ? new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())) : date;
  const toShown = (date: Date) => {
    // A kept day that came from the last choice is shown as that choice. Otherwise a first day in
    // a `dateTime` editor, being midnight in UTC, would appear as the evening before at five hours
    // behind UTC.
    if (toKept(chosen).getTime() === date.getTime()) return chosen;
    return wantsDay ? adjustDateToTimezone(date, 0) : date;
  };
  const shown = value ? toShown(value.value) : today;
  return (
    <DateInput
      {...props}
      value={shown}
      onChange={(date) => {
        setChosen(date);
        onChange({ value: toKept(date) });
      }}
      onClose={commit}
      showTimePicker={!wantsDay}
      showTime={!isWholeDay(shown)}
    />
  );
}

function startDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

export interface DateInputProps {
  /** The present moment when absent. */
  readonly value?: Date;
  readonly onChange: (date: Date) => void;
  /** Called when the calendar closes. */
  readonly onClose?: () => void;
  readonly showTimePicker?: boolean;
  /** Whether the button has the time too. As `showTimePicker` when absent. */
  readonly showTime?: boolean;
  readonly size?: "small";
  readonly disabled?: boolean;
  readonly id?: string;
  readonly label?: string;
}

/** A button with a date, which opens a calendar. */
export function DateInput({
  value,
  onChange,
  onClose,
  showTimePicker = false,
  showTime = showTimePicker,
  size,
  disabled,
  id,
  label,
}: DateInputProps) {
  const [now] = useState(() => new Date());
  const [isOpen, setOpen] = useState(false);
  const [isDayChosen, setDayChosen] = useState(false);
  const close = useLatestRef(() => {
    setOpen(false);
    onClose?.();
  });
  // Closing commits, and the commit must see the new day. So a choice only sets a flag, and the
  // closing waits for the effect after the next draw.
  useEffect(() => {
    // The owner has the day by now.
    if (isDayChosen) close.current();
    // Reset so that the next chosen day sets the flag anew and closes the calendar again.
    setDayChosen(false);
  }, [isDayChosen, close]);
  const date = value ?? now;
  const text = date.toLocaleString(getUserLocale(), { dateStyle: "medium", ...(showTime && { timeStyle: "short" }) });
  return (
    <Popover
      aria-label={label}
      placement="bottom"
      visible={isOpen}
      onVisibleChange={(isVisible) => (isVisible ? setOpen(true) : close.current())}
      content={
        <DatePicker
          setFocus
          date={date}
          onChange={(next) => {
            onChange(next);
            // With a time picker the flag stays false, so the calendar remains open for the time.
            setDayChosen(!showTimePicker);
          }}
          showTime={showTimePicker}
          timePickerProps={{ use12Hours: writesHalfDays() }}
          showDatesOutsideMonth={false}
        />
      }
    >
      <Button
        id={id}
        aria-label={label && `${label}: ${text}`}
        size={size}
        disabled={disabled}
        className="components-editor-button"
      >
        {text}
      </Button>
    </Popover>
  );
}
