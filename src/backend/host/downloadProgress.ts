import { type ProgressFunction, ProgressStatus } from "#backend/state/copyFile.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import type { DownloadOptions } from "#common/ipc/IpcAppFunctions.ts";

/** How often the page hears how far a download is, in milliseconds. */
const defaultInterval = 250;

/** The downloads of one kind that pages have started, by the key under which they can be cancelled. */
export class PageDownloads {
  private readonly channelOf: (key: string) => string;
  private readonly statuses = new Map<string, ProgressStatus>();

  /** @param channelOf returns the channel on which the page gets the progress of a download */
  constructor(channelOf: (key: string) => string) {
    this.channelOf = channelOf;
  }

  /** Runs a download that the page can follow and cancel, as far as its options say. */
  async run<T>(
    key: string,
    { reportProgress, progressInterval, enableCancellation }: DownloadOptions,
    download: (onProgress: ProgressFunction | undefined) => Promise<T>,
  ): Promise<T> {
    // An earlier cancellation was for another download.
    this.statuses.set(key, ProgressStatus.Continue);
    const checkAbort = () => this.statuses.get(key) ?? ProgressStatus.Continue;
    const report = (loaded: number, total: number) => {
      pageConnection.notify(this.channelOf(key), { loaded, total });
      return checkAbort();
    };
    let onProgress: ProgressFunction | undefined;
    if (reportProgress) onProgress = throttleProgressCallback(report, checkAbort, progressInterval);
    else if (enableCancellation) onProgress = checkAbort;
    try {
      return await download(onProgress);
    } finally {
      this.statuses.delete(key);
    }
  }

  /** Does nothing when no download is under way. */
  cancel(key: string): void {
    if (this.statuses.has(key)) this.statuses.set(key, ProgressStatus.Abort);
  }
}

/** Limits reports to one per interval, in milliseconds, and the last one. Other calls only check for cancellation. */
export function throttleProgressCallback(
  report: ProgressFunction,
  checkAbort: () => ProgressStatus,
  interval = defaultInterval,
): ProgressFunction {
  let nextTime = performance.now() + interval;
  return (loaded, total) => {
    const now = performance.now();
    // Without a total, nothing has come yet.
    if (total === 0 || (loaded < total && now < nextTime)) return checkAbort();
    nextTime = now + interval;
    return report(loaded, total);
  };
}
