import type { ReactNode } from "react";
import { create } from "zustand";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";

/** What an app tells people above their projects, until they dismiss it. */
export interface Announcement {
  /** Unique. It begins with the app's id and a colon. */
  readonly id: string;
  /** Says in a word or two what the message is about. */
  readonly label: string;
  readonly message: ReactNode;
}

export const useAnnouncements = create<{ readonly announcements: readonly Announcement[] }>(() => ({
  announcements: [],
}));

const remove = ({ id }: Announcement, all: readonly Announcement[]) => all.filter((other) => other.id !== id);

/** Shows an announcement, unless people have dismissed it before. */
export async function announce(announcement: Announcement): Promise<void> {
  if (await LumaroIpcApp.callRoot.hasUserInteractedWithAnnouncement(announcement.id)) return;
  useAnnouncements.setState(({ announcements }) => ({
    announcements: [...remove(announcement, announcements), announcement],
  }));
}

/** Takes an announcement away for good. */
export function dismissAnnouncement(announcement: Announcement): void {
  useAnnouncements.setState(({ announcements }) => ({ announcements: remove(announcement, announcements) }));
  LumaroIpcApp.callRoot.onUserInteractionWithAnnouncement(announcement.id).catch(reportFailure);
}
