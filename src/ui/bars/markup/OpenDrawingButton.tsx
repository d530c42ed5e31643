/*
 * Puts an icon button in front of a hidden file input, reads the chosen SVG file and starts a
 * markup with its contents. Failures on the way end in an error message with the name of the file.
 */
import { type ChangeEvent, useRef } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { MarkupApp } from "#frontend/markup/MarkupApp.ts";
import { readMarkupFile } from "#frontend/markup/markupFile.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { SvgFolder } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { useMarkupTranslation } from "./markupTexts.ts";

/** Lets people go on with a drawing that they have saved. */
export function OpenDrawingButton({ viewport }: { readonly viewport: ScreenViewport }) {
  const { translate } = useMarkupTranslation();
  const input = useRef<HTMLInputElement>(null);
  const open = async ({ target }: ChangeEvent<HTMLInputElement>) => {
    // Taken before the input is cleared, because clearing also empties its list of files.
    const file = target.files?.[0];
    // Otherwise choosing the same file again, say after a failed attempt, would raise no change
    // event.
    target.value = "";
    if (!file) return;
    try {
      // Reading comes before the stop: a file that can't be read leaves the current markup
      // running.
      const data = readMarkupFile(await file.text());
      // The data that stop returns is dropped; the bar offers this button only while nothing is
      // drawn.
      await MarkupApp.stop();
      await MarkupApp.start(viewport, data);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const text = translate("cantOpen", { name: file.name, reason });
      VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, text));
    }
  };
  return (
    <>
      <IconButton styleType="borderless" label={translate("open")} onClick={() => input.current?.click()}>
        <SvgFolder />
      </IconButton>
      <input
        ref={input}
        type="file"
        accept=".svg,image/svg+xml"
        hidden
        onChange={(event) => open(event).catch(UnexpectedErrors.handle)}
      />
    </>
  );
}
