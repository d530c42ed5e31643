/*
 * Lists the tools of this folder in one place, with each config tool right after the effect whose
 * values it sets.
 */
import type { ToolType } from "#frontend/tools/input/Tool.ts";
import { ExplosionEffect, SnowEffect } from "./particleTools.ts";
import {
  FlipImageConfig,
  FlipImageEffect,
  LensDistortionConfig,
  LensDistortionEffect,
  SaturationConfig,
  SaturationEffect,
} from "./screenSpaceEffects.ts";

export const effectTools: readonly ToolType[] = [
  FlipImageEffect,
  FlipImageConfig,
  LensDistortionEffect,
  LensDistortionConfig,
  SaturationEffect,
  SaturationConfig,
  SnowEffect,
  ExplosionEffect,
];
