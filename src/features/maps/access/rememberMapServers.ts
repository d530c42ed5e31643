import { isRecord } from "#core/json/isRecord.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getHttpOrigin } from "#frontend/maps/imagery/httpOrigin.ts";
import { createRefusal, type MapServerAccess } from "#frontend/maps/imagery/MapServerAccess.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import { findServersInViews } from "./findServersInViews.ts";

const storageKey = "lumaro:mapServers";

/**
 * Asks people once for each server that a model wants to use, and keeps their answers. `ask` gets all servers of the open
 * views at once. After a "No" nothing else in these views leads to another question.
 */
export function rememberMapServers(
  servers: MapServerAccess,
  ask: (origins: readonly string[]) => Promise<boolean>,
): void {
  const refusedStyles = new WeakSet<DisplayStyleState>();
  const getStyles = () => Array.from(AppServices.viewManager, ({ displayStyle }) => displayStyle);
  const decide = async (origin: string): Promise<boolean> => {
    const answers = readAnswers();
    const known = answers[origin];
    if (typeof known === "boolean") return known;
    // This isn't kept: the next view may ask for the same server.
    if (getStyles().some((style) => refusedStyles.has(style))) throw createRefusal(origin);
    const isNew = (other: string) => answers[other] === undefined && !servers.ownOrigins.has(other);
    const origins = [...findServersInViews().add(origin)].filter(isNew);
    const isAllowed = await ask(origins);
    if (!isAllowed) for (const style of getStyles()) refusedStyles.add(style);
    writeAnswers(origins, isAllowed);
    return isAllowed;
  };
  // One question after another: an answer may be that to the next one.
  let last: Promise<unknown> = Promise.resolve();
  servers.confirm = (origin) => {
    const answer = last.then(() => decide(origin));
    last = answer.catch(() => {});
    return answer;
  };
}

/** Doesn't ask about a server that people have chosen themselves, also when they open the model again. */
export function rememberOwnServer(url: string): void {
  const origin = getHttpOrigin(url);
  if (origin) writeAnswers([origin], true);
}

function writeAnswers(origins: readonly string[], isAllowed: boolean): void {
  const added = Object.fromEntries(origins.map((origin) => [origin, isAllowed]));
  localStorage.setItem(storageKey, JSON.stringify({ ...readAnswers(), ...added }));
}

function readAnswers(): Readonly<Record<string, unknown>> {
  const answers: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "{}");
  return isRecord(answers) ? answers : {};
}
