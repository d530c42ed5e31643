/*
 * Hands the namespaces of five modules to findTools, so it can find only what those modules
 * export; no tool is named here.
 */
import { findTools } from "#features/developer/keyin/findTools.ts";
import * as appearanceTools from "./appearanceTools.ts";
import * as attachMapLayerTools from "./attachMapLayerTools.ts";
import * as layerStyleTools from "./layerStyleTools.ts";
import * as mapLayerTools from "./mapLayerTools.ts";
import * as realityModelTools from "./realityModelTools.ts";

export const layerTools = findTools(
  appearanceTools,
  realityModelTools,
  layerStyleTools,
  mapLayerTools,
  attachMapLayerTools,
);
