import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";

interface Lists {
  readonly daxels: DaxelRecord;
  readonly varnixs: VarnixRecord;
}

const prefix = "lumaro:list:";
/** Lists that are kept, so that the storage never fills up. */
const maxLists = 30;

/** Each user sees only what he has seen before. */
function getKey(kind: keyof Lists, name: string): string {
  return `${prefix}${useAppState.getState().user?.id ?? ""}:${kind}:${name}`;
}

/** Keeps a list as the service has sent it, for times without a network. */
export function saveList<Kind extends keyof Lists>(kind: Kind, name: string, items: readonly Lists[Kind][]): void {
  const key = getKey(kind, name);
  localStorage.removeItem(key);
  const keys = Object.keys(localStorage).filter((known) => known.startsWith(prefix));
  for (const old of keys.slice(0, Math.max(keys.length - maxLists + 1, 0))) localStorage.removeItem(old);
  try {
    localStorage.setItem(key, JSON.stringify(items));
  } catch {
    // There is no room: without a network only what was opened is listed then.
  }
}

/** Returns the projects as they were last seen; those with models on this computer come first. */
export function readDaxels(name: string): DaxelRecord[] {
  const daxels = joinLists(readList("daxels", name), readOpenedDaxels());
  return daxels.sort((a, b) => Number(hasCopies(b.id)) - Number(hasCopies(a.id)));
}

function readOpenedDaxels(): DaxelRecord[] {
  const { opened } = useLocalModels.getState();
  return opened
    .filter(({ daxelId }) => hasCopies(daxelId))
    .map(({ daxelId: id, displayName, daxelNumber: number }) => ({ id, displayName, number }));
}

/** Returns the models of a project as they were last seen; those on this computer come first. */
export function readVarnixs(daxelId: string): VarnixRecord[] {
  const { copies } = useLocalModels.getState();
  const isHere = ({ id }: VarnixRecord) => Number(copies.has(id));
  return joinLists(readList("varnixs", daxelId), readOpenedVarnixs(daxelId)).sort((a, b) => isHere(b) - isHere(a));
}

/** Others who sign in here may have opened more: what they have is theirs. */
function readOpenedVarnixs(daxelId: string): VarnixRecord[] {
  const { copies, opened } = useLocalModels.getState();
  const known = Object.values(opened.find((daxel) => daxel.daxelId === daxelId)?.varnixs ?? {});
  const models = known.filter(({ varnixId }) => copies.has(varnixId));
  return models.map(({ varnixId: id, displayName: name, description }) => ({
    id,
    name,
    description,
    daxelId,
    state: "initialized",
    createdDateTime: "",
  }));
}

/**
 * Returns the models of a project whose changes were never sent. People need them also when the service doesn't list them
 * any more, because somebody has deleted the model or taken their rights.
 */
export function readUnsentVarnixs(daxelId: string): VarnixRecord[] {
  const { copies } = useLocalModels.getState();
  return readOpenedVarnixs(daxelId).filter(({ id }) => copies.get(id)?.changedElementCount);
}

/** Returns the projects that have such models. */
export function readUnsentDaxels(): DaxelRecord[] {
  return readOpenedDaxels().filter(({ id }) => readUnsentVarnixs(id).length > 0);
}

/** Whether a model of this project is on this computer. */
function hasCopies(daxelId: string): boolean {
  return useLocalModels
    .getState()
    .copies.values()
    .some((copy) => copy.daxelId === daxelId);
}

function readList<Kind extends keyof Lists>(kind: Kind, name: string): readonly Lists[Kind][] {
  try {
    return JSON.parse(localStorage.getItem(getKey(kind, name)) ?? "[]");
  } catch {
    return [];
  }
}

/** Whether the service has sent such a list before, with something in it. */
export function hasList(kind: keyof Lists, name: string): boolean {
  return readList(kind, name).length > 0;
}

/** Adds what the first list lacks. */
export function joinLists<Item extends { readonly id: string }>(
  first: readonly Item[],
  second: readonly Item[],
): Item[] {
  const ids = new Set(first.map(({ id }) => id));
  return [...first, ...second.filter(({ id }) => !ids.has(id))];
}
