/*
 * Gathers the tools of this folder into one collection through `findTools`, which takes objects of
 * exports; the single class is therefore wrapped in an object.
 */
import { findTools } from "#features/developer/keyin/findTools.ts";
import * as decorationTools from "./decorationTools.ts";
import * as elementIdTools from "./elementIdTools.ts";
import { InspectElementTool } from "./InspectElementTool.ts";
import * as renderTools from "./renderTools.ts";
import * as tileTools from "./tileTools.ts";
import * as viewRecordTools from "./viewRecordTools.ts";

export const inspectTools = findTools(
  decorationTools,
  { InspectElementTool },
  renderTools,
  viewRecordTools,
  elementIdTools,
  tileTools,
);
