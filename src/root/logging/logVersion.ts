import os from "node:os";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import { getBuildId, getLumaroVersion } from "#root/files/getLumaroVersion.ts";

/** Tells support which version writes the lines that follow. */
export function logVersion(): void {
  const system = `${os.type()} ${os.release()} ${process.arch}`;
  Logger.logInfo(LogCategory.Root, `Lumaro ${getLumaroVersion()} starts`, { build: getBuildId(), system });
}
