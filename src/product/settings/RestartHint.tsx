import { reportFailure } from "#product/logging/reportFailure.ts";
import { promptPushChanges } from "#product/models/promptPushChanges.tsx";
import { checkEventReady } from "#product/state/applicationEvents.ts";
import { text } from "#product/texts.ts";
import { Button } from "#ui/kit/input/Button.tsx";

export interface RestartHintProps {
  /** Whether something was chosen that only counts after a restart. */
  readonly isDue: boolean;
  readonly onRestart: () => Promise<unknown>;
}

/** Stands beside a setting that counts with the next start, and offers one, unless somebody has unsaved work. */
export function RestartHint({ isDue, onRestart }: RestartHintProps) {
  const restart = async () => {
    if ((await checkEventReady("close")) && (await promptPushChanges())) await onRestart();
  };
  return (
    <>
      <span role="status">{isDue && text("language.later")}</span>
      {isDue && <Button onClick={() => void restart().catch(reportFailure)}>{text("language.restart")}</Button>}
    </>
  );
}
