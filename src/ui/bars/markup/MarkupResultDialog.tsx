/*
 * Turns the data of a drawing into an SVG file, shows it under an object URL, and lets people copy
 * it as a PNG or download it. Until the file is made, the URL is empty, the picture is left out
 * and both buttons are disabled. Copying or saving marks the drawing as taken, and closing asks
 * for confirmation only if neither has happened.
 */
import { useEffect, useRef, useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { MarkupData } from "#frontend/markup/Markup.ts";
import { createMarkupFile } from "#frontend/markup/markupFile.ts";
import { SvgCopy, SvgMarkup } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { StandardDialog } from "#ui/kit/overlay/StandardDialog.tsx";
import { askWhetherToLose } from "./confirmMarkupLoss.ts";
import { useMarkupTranslation } from "./markupTexts.ts";

export interface MarkupResultDialogProps {
  readonly data: MarkupData;
  /** What was marked up, for the name of the file. */
  readonly name: string;
  /**
   * Called once the drawing is taken or people agree to lose it.
   */
  readonly onClose: () => void;
  /**
   * Called at once, without a question, so the caller has to take the drawing up again.
   */
  readonly onGoOn: () => void;
}

/** Shows the marked-up view, to copy it as a picture or to save it as a file that can be opened again. */
export function MarkupResultDialog({ data, name, onClose, onGoOn }: MarkupResultDialogProps) {
  const { translate } = useMarkupTranslation();
  const url = useFileUrl(data);
  const [message, setMessage] = useState("");
  // A ref is enough, as nothing on the screen depends on it; close reads the value of the moment.
  const isTaken = useRef(false);
  const close = async () => {
    if (isTaken.current || (await askWhetherToLose())) onClose();
  };
  const copy = async () => {
    try {
      // The browser wants to know at once that something will come.
      await navigator.clipboard.write([new ClipboardItem({ "image/png": drawPicture(url, data) })]);
      // Reached only after the clipboard has accepted the picture. A failed copy leaves the
      // question on closing in place.
      isTaken.current = true;
      setMessage(translate("result.copied"));
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      setMessage(translate("result.cantCopy", { reason }));
    }
  };
  const save = () => {
    const link = document.createElement("a");
    // Object.assign returns the link itself, so it can be clicked right away, without being put
    // into the page.
    Object.assign(link, { href: url, download: `${translate("result.fileName")} – ${name}.svg` }).click();
    isTaken.current = true;
    setMessage(translate("result.saved"));
  };
  return (
    <StandardDialog
      opened
      title={translate("result.title")}
      width="min(52rem, 90vw)"
      onClose={() => close().catch(UnexpectedErrors.handle)}
      buttonCluster={
        <>
          <Button startIcon={<SvgMarkup />} onClick={onGoOn}>
            {translate("result.goOn")}
          </Button>
          <Button disabled={url === ""} onClick={save}>
            {translate("result.save")}
          </Button>
          <Button styleType="high-visibility" startIcon={<SvgCopy />} disabled={url === ""} onClick={copy}>
            {translate("result.copy")}
          </Button>
        </>
      }
    >
      <div className="uifw-markup-result">
        {url && <img src={url} alt={translate("result.picture")} />}
        <p role="status">{message || translate("result.hint")}</p>
      </div>
    </StandardDialog>
  );
}

/** Returns an address of the file with the drawing, which holds while the component is there; empty until it is made. */
function useFileUrl(data: MarkupData): string {
  const [url, setUrl] = useState("");
  // Runs again when data is another object, even one with equal contents. A new message alone
  // doesn't make the file again.
  useEffect(() => {
    let created = "";
    // The component may go, or data may change, while the file is being made. A late result is
    // then dropped, or its URL would never be released.
    let isWanted = true;
    const create = async () => {
      const file = await createMarkupFile(data);
      if (!isWanted) return;
      created = URL.createObjectURL(new Blob([file], { type: "image/svg+xml" }));
      setUrl(created);
    };
    create().catch(UnexpectedErrors.handle);
    return () => {
      isWanted = false;
      // Without this, the browser would keep the file in memory for as long as the page lives.
      URL.revokeObjectURL(created);
    };
  }, [data]);
  return url;
}

/** Draws the file as sharp as the screen is. */
async function drawPicture(url: string, { rect }: MarkupData): Promise<Blob> {
  const image = new Image();
  image.src = url;
  // Drawing before the image is decoded could leave the canvas blank.
  await image.decode();
  const canvas = document.createElement("canvas");
  // A canvas has whole pixels, hence the rounding: 801 wide at a ratio of 1.5 is 1201.5 and
  // becomes 1202.
  canvas.width = Math.round(rect.width * devicePixelRatio);
  canvas.height = Math.round(rect.height * devicePixelRatio);
  canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
  // Wraps the callback of toBlob in a promise, so that it can be awaited.
  const { promise, resolve } = Promise.withResolvers<Blob | null>();
  canvas.toBlob(resolve, "image/png");
  const picture = await promise;
  // The browser gives null when it can't encode the canvas, for instance one without width.
  // Throwing rejects the promise in the ClipboardItem, so the copy fails and people get a message.
  if (!picture) throw new Error(`A picture of ${canvas.width} × ${canvas.height} pixels can't be made`);
  return picture;
}
