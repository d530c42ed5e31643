/*
 * Turns the raw progress of downloads into the phase, the text key and its parameters that a
 * screen shows. Only the state of the framework decides between the two phases, so the host is
 * shown until its download ends, even while apps are downloaded too.
 */
import type { UpdateProgress } from "#common/host/AppUpdates.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";

/** How far the downloads of updates are, and the text that tells people. */
export interface PlannedUpdates extends UpdateProgress {
  readonly phase: "downloading-apps" | "downloading-lumaro";
  readonly priorityContext: { readonly startupAppImpacted: boolean; readonly displayMode: "apps-only" | "lumaro" };
  readonly messageKey: string;
  readonly messageParams: Readonly<Record<string, unknown>>;
}

/** What is shown first while only apps are downloaded. */
export function buildMarketplaceDownloadProgress(totalItems: number): PlannedUpdates {
  return describeProgress({
    framework: { status: "downloaded", percent: 100 },
    marketplace: { status: "downloading", totalItems, completedItems: 0, failedItems: 0 },
  });
}

/** The host goes before its apps. */
export function describeProgress(progress: UpdateProgress): PlannedUpdates {
  const { appConfig } = getHostBridge()._rootProcess.initOptions;
  const { status, percent } = progress.framework;
  // Any other status counts as apps, even when nothing is being downloaded: a framework that is
  // "downloaded" at 100 gives "downloading-apps" with startupAppImpacted true. Whether a download
  // still runs is told by isDownloading.
  const isLumaro = status === "downloading";
  return {
    ...progress,
    phase: isLumaro ? "downloading-lumaro" : "downloading-apps",
    priorityContext: { startupAppImpacted: !isLumaro, displayMode: isLumaro ? "lumaro" : "apps-only" },
    messageKey: `lumaroUpdate.progress.${isLumaro ? "downloadingLumaro" : "downloadingApps"}`,
    messageParams: { frameworkPercent: percent, appName: appConfig?.displayNameEnglish || appConfig?.appId },
  };
}

export function isDownloading({ framework, marketplace }: UpdateProgress): boolean {
  return framework.status === "downloading" || marketplace.status === "downloading";
}
