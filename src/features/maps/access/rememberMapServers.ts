import { isRecord } from "#core/json/isRecord.ts";
import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { getHttpOrigin } from "#frontend/maps/imagery/httpOrigin.ts";
import type { MapServerAccess } from "#frontend/maps/imagery/MapServerAccess.ts";
import { MessageBoxIconType, MessageBoxType, MessageBoxValue } from "#frontend/services/messageBoxes.ts";

const storageKey = "lumaro:mapServers";

/** Asks people once for each server whose maps a model wants to show. The page keeps their answers. */
export function rememberMapServers(servers: MapServerAccess): void {
  let asking: Promise<unknown> = Promise.resolve();
  servers.confirm = async (origin) => {
    const known = readAnswers()[origin];
    if (typeof known === "boolean") return known;
    // One question after another.
    const answer = asking.then(() => ask(origin));
    asking = answer.catch(() => {});
    const isAllowed = await answer;
    writeAnswer(origin, isAllowed);
    return isAllowed;
  };
}

/** Doesn't ask about the server of a layer that people have added themselves, also when they open the model again. */
export function rememberOwnServer(url: string): void {
  const origin = getHttpOrigin(url);
  if (origin) writeAnswer(origin, true);
}

function writeAnswer(origin: string, isAllowed: boolean): void {
  localStorage.setItem(storageKey, JSON.stringify({ ...readAnswers(), [origin]: isAllowed }));
}

async function ask(origin: string): Promise<boolean> {
  const text = mapLayersTexts.translate("Messages.MapServer.question", { server: new URL(origin).host });
  const { notifications } = AppServices;
  return (
    (await notifications.openMessageBox(MessageBoxType.YesNo, text, MessageBoxIconType.Question)) ===
    MessageBoxValue.Yes
  );
}

function readAnswers(): Readonly<Record<string, unknown>> {
  const answers: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "{}");
  return isRecord(answers) ? answers : {};
}
