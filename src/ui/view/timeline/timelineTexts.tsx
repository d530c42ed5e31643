import type { ReactNode } from "react";
import { toDateString, toTimeString } from "#ui/property/text/dateTexts.ts";
import { getUserLocale } from "#ui/property/text/userLocale.ts";

/** Something that is marked on the rail at a date. */
export interface TimelineDateMarkerProps {
  /** Now when absent. */
  readonly date?: Date;
  /** A small bar when absent. */
  readonly dateMarker?: ReactNode;
}

export interface MarkedDate {
  /** Where it is along the rail, from 0 to 1. */
  readonly datePercentage: number;
  readonly dateMarker: ReactNode;
}

const timeFormat = { options: { hour: "2-digit", minute: "2-digit" } } as const;

/** Returns the date at a part of the way from one date to another. */
export function interpolateDates(start: Date, end: Date, fraction: number): Date {
  return new Date(start.getTime() + fraction * (end.getTime() - start.getTime()));
}

/** @param timeZoneOffset east of UTC, in minutes */
export function formatDate(date: Date, timeZoneOffset: number): string {
  return toDateString(date, timeZoneOffset);
}

/** @param timeZoneOffset east of UTC, in minutes */
export function formatTime(date: Date, timeZoneOffset: number): string {
  return toTimeString(date, timeZoneOffset, timeFormat);
}

/** Writes milliseconds as minutes and seconds. */
export function formatDuration(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  const write = (value: number) =>
    value.toLocaleString(getUserLocale(), { minimumIntegerDigits: 2, useGrouping: false });
  return `${write(Math.floor(seconds / 60))}:${write(seconds % 60)}`;
}

/**
 * Returns what a tooltip says at a part of the rail, from 0 to 1: the date there or, without dates, the duration between
 * `min` and `max`.
 */
export function generateToolTipText(
  showTime: boolean,
  percent: number,
  min: number,
  max: number,
  startDate?: Date,
  endDate?: Date,
  timeZoneOffset = 0,
): string {
  if (!startDate || !endDate) return formatDuration(Math.round(min + (max - min) * percent));
  const date = interpolateDates(startDate, endDate, percent);
  const day = formatDate(date, timeZoneOffset);
  return showTime ? `${day} ${formatTime(date, timeZoneOffset)}` : day;
}

export function getDateMarker(
  { date, dateMarker }: TimelineDateMarkerProps,
  startDate: Date,
  endDate: Date,
): MarkedDate {
  const time = (date ?? new Date()).getTime();
  const length = endDate.getTime() - startDate.getTime();
  return {
    datePercentage: length === 0 ? 0 : (time - startDate.getTime()) / length,
    dateMarker: dateMarker ?? <span className="date-marker-default" />,
  };
}

/** Returns whether a marker lies on the rail. */
export function markDateInTimelineRange(marker?: TimelineDateMarkerProps, startDate?: Date, endDate?: Date): boolean {
  if (!marker || !startDate || !endDate) return false;
  const date = marker.date ?? new Date();
  return date >= startDate && date <= endDate;
}
