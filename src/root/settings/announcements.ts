import { getMembers, readSharedState, updateSharedState } from "./SharedState.ts";

/** What the user has been told already, on this machine: new features of the host, or announcements of apps. */
export type AnnouncementKind = "announcedChanges" | "announcedApps";

/** Remembers that the user knows of it. */
export async function markAnnounced(kind: AnnouncementKind, name: string): Promise<void> {
  await updateSharedState((state) => ({ ...state, [kind]: { ...getMembers(state[kind]), [name]: true } }));
}

export async function isAnnounced(kind: AnnouncementKind, name: string): Promise<boolean> {
  const announced = getMembers((await readSharedState())?.[kind]);
  return Object.hasOwn(announced, name) && announced[name] === true;
}
