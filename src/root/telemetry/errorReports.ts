import { homedir } from "node:os";
import { LogCategory } from "#common/host/LogCategory.ts";
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { ExceptionRecord } from "./TelemetryOperation.ts";

/** Errors with the same identity are one, whatever their messages say. */
export interface ErrorIdentity {
  readonly scope: string;
  readonly key: string;
}

const deepestLevel = 3;
const sampleRateVariable = "LUMARO_ERROR_REPORTING_SAMPLE_RATE";

/** What support gets to know of a logged error. */
export function createErrorReport({ category, message, metadata }: LogRecordProps, origin: string): ExceptionRecord {
  const details = parse(metadata);
  const identity = findDaxelErrorId(details);
  return {
    message: hideHome(message),
    attributes: {
      category,
      errorOrigin: `lumaro-${origin}`,
      ...(metadata && { errorDetails: hideHome(metadata) }),
      ...(identity && {
        "exception.type": `${identity.scope}:${identity.key}`,
        "DaxelError.scope": identity.scope,
        "DaxelError.key": identity.key,
        fingerprint: `daxel-error:${identity.scope}:${identity.key}`,
      }),
    },
  };
}

/** The first identity in a value, its causes and what it holds. */
export function findDaxelErrorId(value: unknown, depth = 0): ErrorIdentity | undefined {
  if (typeof value !== "object" || value === null) return undefined;
  const { daxelErrorId: id, cause }: Readonly<Record<string, unknown>> = { ...value };
  if (isRecord(id) && typeof id.scope === "string" && typeof id.key === "string")
    return { scope: id.scope, key: id.key };
  if (depth === deepestLevel) return undefined;
  for (const inner of [cause, ...Object.values(value)]) {
    const found = findDaxelErrorId(inner, depth + 1);
    if (found) return found;
  }
  return undefined;
}

/** The part of all errors that is reported, from 0 to 1. */
export function getErrorSampleRate(appId: string | undefined, rate = process.env[sampleRateVariable]): number {
  if (appId === "brantwick" || !rate) return 1;
  const value = Number(rate);
  if (value >= 0 && value <= 1) {
    Logger.logTrace(LogCategory.Root, `Using sample rate from environment variable: ${value}`);
    return value;
  }
  const message = `Invalid sample rate in environment variable ${sampleRateVariable}: ${rate}.`;
  Logger.logWarning(LogCategory.Root, `${message} Falling back to default sample rate of 1.`);
  return 1;
}

/** The name of the person's folder is often their own. */
function hideHome(text: string): string {
  return text.replaceAll(homedir(), "~");
}

function parse(text: string | undefined): unknown {
  try {
    return JSON.parse(text ?? "");
  } catch {
    return undefined;
  }
}
