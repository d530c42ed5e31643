import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

/** How long a token lasts that doesn't say so, in seconds. */
const usualLifetime = 3600;
/** How long before its end a token is renewed, in seconds. */
const usualSafety = 600;
/** Between two attempts, in seconds: a token can be shorter than the time before its end. */
const shortestPause = 60;

/** Keeps the token alive that gives people access to the container of a checkpoint, for as long as they read from it. */
export class RefreshV2CheckpointSas {
  private readonly safetySeconds: number;
  /** When the token is to be renewed, in milliseconds. */
  private dueTime: number;
  private renewal: Promise<string | undefined> | undefined;

  constructor(sasToken: string, reattachSafetySeconds: number = usualSafety) {
    this.safetySeconds = reattachSafetySeconds;
    this.dueTime = this.findDueTime(sasToken);
  }

  /** Returns a new token when the old one ends soon. Concurrent calls share one request. */
  renewIfDue(requestToken: () => Promise<string>): Promise<string | undefined> {
    if (Date.now() < this.dueTime) return Promise.resolve(undefined);
    this.renewal ??= this.renew(requestToken).finally(() => {
      this.renewal = undefined;
    });
    return this.renewal;
  }

  private async renew(requestToken: () => Promise<string>): Promise<string | undefined> {
    const pause = Date.now() + 1000 * shortestPause;
    try {
      const token = await requestToken();
      this.dueTime = Math.max(this.findDueTime(token), pause);
      return token;
    } catch (error) {
      // The old one may still do. What was downloaded can be read without any.
      Logger.logWarning(BackendLoggerCategory.Checkpoints, "No new token for the container of a checkpoint", { error });
      this.dueTime = pause;
      return undefined;
    }
  }

  /** Tokens of the usual stores name their end as "se". */
  private findDueTime(sasToken: string): number {
    const end = Date.parse(new URLSearchParams(sasToken).get("se") ?? "");
    return (Number.isNaN(end) ? Date.now() + 1000 * usualLifetime : end) - 1000 * this.safetySeconds;
  }
}
