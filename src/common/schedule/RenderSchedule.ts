import { Interpolation } from "./RenderScheduleProps.ts";
import { RenderScheduleScript, RenderScheduleScriptReference } from "./RenderScheduleScript.ts";
import { ElementTimelineBuilder, ModelTimelineBuilder, ScriptBuilder, TimelineBuilder } from "./scheduleBuilders.ts";
import {
  Interval,
  TimelineEntryList,
  TransformTimelineEntries,
  VisibilityTimelineEntries,
} from "./TimelineEntryList.ts";
import {
  ColorEntry,
  CuttingPlane,
  CuttingPlaneEntry,
  TimelineEntry,
  TransformComponents,
  TransformEntry,
  VisibilityEntry,
} from "./timelineEntries.ts";
import { ElementTimeline, ModelTimeline, Timeline } from "./timelines.ts";

/** Everything about scripts that animate views, under one name. */
export const RenderSchedule = {
  Interpolation,
  Interval,
  TimelineEntryList,
  VisibilityTimelineEntries,
  TransformTimelineEntries,
  TimelineEntry,
  VisibilityEntry,
  ColorEntry,
  TransformComponents,
  TransformEntry,
  CuttingPlane,
  CuttingPlaneEntry,
  Timeline,
  ElementTimeline,
  ModelTimeline,
  Script: RenderScheduleScript,
  ScriptReference: RenderScheduleScriptReference,
  TimelineBuilder,
  ElementTimelineBuilder,
  ModelTimelineBuilder,
  ScriptBuilder,
} as const;
