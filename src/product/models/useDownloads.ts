import { create } from "zustand";
import type { DownloadProgress } from "#common/ipc/IpcAppFunctions.ts";

/** A model that is being downloaded and opened, or removed from this computer, as its tile shows it. */
export interface ModelDownload {
  /** Absent before the first bytes have come, and for a model that is on this computer. */
  readonly progress?: DownloadProgress;
  /** Why it has ended. */
  readonly failure?: string;
  readonly onCancel?: () => void;
  readonly isRemoval?: boolean;
}

/** Keyed by model id. */
export const useDownloads = create<Readonly<Record<string, ModelDownload | undefined>>>(() => ({}));
