import type { RenderSystemOptions } from "#frontend/render/RenderSystem.ts";
import { Capabilities, type WebGLFeature, WebGLRenderCompatibilityStatus } from "./gl/Capabilities.ts";
import { createContext } from "./gl/GlContext.ts";

/** How well this machine can draw. Plain data, for reports. */
export interface WebGLRenderCompatibilityInfo {
  readonly status: WebGLRenderCompatibilityStatus;
  /** Nothing is drawn without these. */
  readonly missingRequiredFeatures: readonly WebGLFeature[];
  /** Views look worse without these. */
  readonly missingOptionalFeatures: readonly WebGLFeature[];
  /** The graphics card with its driver, or the program that draws in its place. */
  readonly renderer?: string;
  readonly maxTextureSize?: number;
  /** The browser, as it names itself. */
  readonly userAgent: string;
}

/** Tries out what a render system with these options would have. Works whether one is running or not. */
export function queryRenderCompatibility(options: RenderSystemOptions = {}): WebGLRenderCompatibilityInfo {
  const { userAgent } = navigator;
  const gl = openContext({ ...options.contextAttributes, failIfMajorPerformanceCaveat: true });
  const slowGl = gl ? undefined : openContext(options.contextAttributes);
  const context = gl ?? slowGl;
  if (!context) {
    const status = WebGLRenderCompatibilityStatus.CannotCreateContext;
    return { status, missingRequiredFeatures: [], missingOptionalFeatures: [], userAgent };
  }
  const capabilities = Capabilities.read(context, options.disabledExtensions);
  const { missingRequiredFeatures, missingOptionalFeatures, renderer, maxTextureSize } = capabilities;
  // Pages may keep 16 contexts: give this one back now.
  context.getExtension("WEBGL_lose_context")?.loseContext();
  // Some browsers pass a program off as a graphics card.
  const isSlow = slowGl !== undefined || capabilities.isSoftware;
  const slowness = isSlow ? WebGLRenderCompatibilityStatus.MajorPerformanceCaveat : 0;
  const status = Math.max(capabilities.status, slowness) as WebGLRenderCompatibilityStatus;
  return { status, missingRequiredFeatures, missingOptionalFeatures, renderer, maxTextureSize, userAgent };
}

function openContext(attributes?: WebGLContextAttributes): WebGL2RenderingContext | undefined {
  if (typeof document === "undefined") return undefined;
  const gl = createContext(document.createElement("canvas"), attributes);
  return gl instanceof WebGL2RenderingContext ? gl : undefined;
}
