/*
 * Has people pick a picture from their disk, checks it, and shows it with buttons to replace or
 * remove it. A chosen file passes a check of type and size, is read into a data URL, and is then
 * decoded as a trial; only after all of these does it reach `imageHandler`. The picture belongs to
 * the parent, while the warning is kept here. A rejected file leaves the former picture in place.
 */
import { useId, useRef, useState } from "react";
import { text } from "#features/provisioning/provisioningTexts.ts";
import { readAsDataUrl } from "#frontend/services/readAsDataUrl.ts";
import { formatBytes } from "#ui/kit/foundation/formatBytes.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import "./form.css";

/** How large a project's picture may be. */
const maxBytes = 5 * 2 ** 20;
/** SVG isn't among them: it could hold a program. */
const types: readonly string[] = ["image/png", "image/jpeg", "image/webp", "image/gif"];

export interface SelectedImage {
  /**
   * Absent when the picture is known by its address alone; the line with name and size is then
   * left out.
   */
  readonly file?: File;
  /** An address that can be shown. */
  readonly url: string;
}

export interface ImageSelectionProps {
  readonly label: string;
  readonly image: SelectedImage | undefined;
  readonly imageHandler: (image: SelectedImage | undefined) => void;
  readonly isDisabled?: boolean;
}

/** Shows a project's picture, and has people choose another or none. */
export function ImageSelection({ label, image, imageHandler, isDisabled }: ImageSelectionProps) {
  const [warning, setWarning] = useState<string>();
  // The file input is hidden, so the visible button opens its dialog by clicking it through this
  // ref.
  const input = useRef<HTMLInputElement>(null);
  const labelId = useId();
  const choose = async (file: File | undefined) => {
    if (!file) return;
    // The type is judged first, as it decides the warning: a PNG of 6 MiB is known but above
    // 5,242,880 bytes and gets the size warning, while a PDF of any size gets the one about the
    // format. Exactly 5 MiB still passes.
    const isKnown = types.includes(file.type);
    if (!isKnown || file.size > maxBytes) {
      setWarning(text(isKnown ? "selectImage.fileSizeWarning" : "selectImage.incorrectFormat"));
      return;
    }
    const url = await readAsDataUrl(file);
    // A file may have any ending.
    if (!(await canShow(url))) {
      setWarning(text("selectImage.incorrectFormat"));
      return;
    }
    setWarning(undefined);
    imageHandler({ file, url });
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset has a look of its own
    <div role="group" aria-labelledby={labelId} className="zpv-project-image-selection-container">
      <div id={labelId}>
        {label} <span className="zpv-optional">{text("common.optional")}</span>
      </div>
      <div className="zpv-project-image">
        {image && <img src={image.url} alt="" />}
        <div>
          <Button disabled={isDisabled} onClick={() => input.current?.click()}>
            {text(image ? "selectImage.chooseAnother" : "selectImage.choose")}
          </Button>
          {image && (
            <Button
              styleType="borderless"
              disabled={isDisabled}
              aria-label={text("selectImage.remove")}
              onClick={() => {
                // A warning about a file rejected earlier would otherwise outlive the picture.
                setWarning(undefined);
                imageHandler(undefined);
              }}
            >
              {text("common.remove")}
            </Button>
          )}
          {image?.file && <div className="zpv-hint">{`${image.file.name} (${formatBytes(image.file.size)})`}</div>}
        </div>
        <input
          ref={input}
          type="file"
          hidden
          accept={types.join(",")}
          aria-label={label}
          onChange={({ target }) => {
            // The file has to be taken before the value is reset, because that empties the input's
            // list of files.
            void choose(target.files?.[0]);
            // The same file can be chosen again.
            target.value = "";
          }}
        />
      </div>
      <div role="status">{warning && <StatusMessage status="negative">{warning}</StatusMessage>}</div>
    </div>
  );
}

/**
 * Lets the browser decode the data, and turns a rejection into `false`, so that callers need no
 * error handling for a broken picture.
 */
async function canShow(url: string): Promise<boolean> {
  const image = new Image();
  image.src = url;
  return image.decode().then(
    () => true,
    () => false,
  );
}
