/*
 * Offers three ways to take files: an area for dropping them, a prompt with a file input, and a
 * card that lists what was chosen. The area and the prompt keep no files and just hand them to
 * their callbacks. The card shares its list and the input's id through a context, so that the
 * input, which callers may replace, can report a choice and be named by the card's label. Files
 * flow from the input's change event into the card's state, and from there back into the input by
 * an effect.
 */
import {
  type ChangeEvent,
  type ComponentPropsWithRef,
  createContext,
  type DragEvent,
  type ReactNode,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from "react";
import { formatBytes } from "#ui/kit/foundation/formatBytes.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { SvgCloseSmall, SvgUpload } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "./Button.tsx";
import "./FileUpload.css";

export interface FileUploadProps extends ComponentPropsWithRef<"div"> {
  /**
   * Called only for a drop that holds at least one file.
   */
  readonly onFileDropped: (files: FileList) => void;
  /**
   * Shown after the children while files are dragged over the area.
   */
  readonly dragContent?: ReactNode;
}

/** Takes files that are dropped on what it holds. */
export function FileUpload({ onFileDropped, dragContent, className, children, ...attributes }: FileUploadProps) {
  const [isOver, setOver] = useState(false);
  const accept = (event: DragEvent) => {
    // Dragged text or links are left to the browser, so a text field inside still takes them.
    if (!event.dataTransfer.types.includes("Files")) return;
    // An element becomes a drop target only if dragenter and dragover are cancelled; without this
    // no drop event would come.
    event.preventDefault();
    setOver(true);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the button inside
    <div
      {...attributes}
      className={joinClasses("dxu-file-upload", isOver && "dxu-drag", className)}
      onDragEnter={accept}
      onDragOver={accept}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // Moving onto a child fires dragleave, too. Only a target outside ends the state; it is
        // null when the pointer leaves the window, and contains(null) is false.
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
      }}
      onDrop={(event) => {
        // Otherwise the browser would open the dropped file in place of the page.
        event.preventDefault();
        setOver(false);
        if (event.dataTransfer.files.length > 0) onFileDropped(event.dataTransfer.files);
      }}
    >
      {children}
      {isOver && dragContent}
    </div>
  );
}

export interface FileUploadTemplateProps {
  readonly onChange: (event: ChangeEvent<HTMLInputElement>) => void;
  readonly acceptMultiple?: boolean;
  /** As in the `accept` attribute of a file input. */
  readonly acceptType?: string;
  readonly label?: ReactNode;
  readonly subtitle?: ReactNode;
  readonly children?: ReactNode;
}

/** Asks for files. */
export function FileUploadTemplate({
  onChange,
  acceptMultiple = true,
  acceptType,
  label,
  subtitle,
  children,
}: FileUploadTemplateProps) {
  const { translate } = useTranslation();
  return (
    <div className="dxu-file-upload-template">
      <SvgUpload className="dxu-template-icon" />
      <div className="dxu-template-text">
        <label className="dxu-anchor">
          <input
            className="dxu-browse-input"
            type="file"
            multiple={acceptMultiple}
            accept={acceptType}
            onChange={onChange}
          />
          {label ?? translate("file.choose")}
        </label>
        <div>{subtitle ?? translate("file.drop")}</div>
        {children}
      </div>
    </div>
  );
}

/**
 * What the card shares with its input. Both callbacks are needed for a change: `setFiles` for the
 * card's state, `onFilesChange` for the owner.
 */
interface FileUploadCardState {
  readonly files: readonly File[];
  readonly onFilesChange?: (files: readonly File[]) => void;
  readonly setFiles: (files: readonly File[]) => void;
  readonly inputId: string;
  /**
   * Lets an input with an id of its own tell the card, whose label has to point at it.
   */
  readonly setInputId: (id: string) => void;
}
const FileUploadCardContext = createContext<FileUploadCardState | undefined>(undefined);
FileUploadCardContext.displayName = "FileUploadCard";

const useFileUploadCard = (): FileUploadCardState => useSafeContext(FileUploadCardContext);

export interface FileUploadCardProps extends Omit<ComponentPropsWithRef<"div">, "children"> {
  readonly files?: readonly File[];
  readonly onFilesChange?: (files: readonly File[]) => void;
  /** The file input, a `FileUploadCard.Input`. */
  readonly input?: ReactNode;
  readonly emptyCard?: ReactNode;
}

/** Shows the chosen files, or asks for some. */
export function FileUploadCard({
  files: controlled,
  onFilesChange,
  input = <FileUploadCardInput />,
  emptyCard,
  className,
  ...attributes
}: FileUploadCardProps) {
  const { translate } = useTranslation();
  const ownId = useId();
  // Starts with a generated id, which holds until an input brings its own.
  const [inputId, setInputId] = useState(ownId);
  const [files, setFiles] = useControlledState<readonly File[]>([], controlled);
  // Kept the same between renders, so that the context's readers aren't drawn again for unrelated
  // changes.
  const state = useMemo(
    () => ({ files, onFilesChange, setFiles, inputId, setInputId }),
    [files, onFilesChange, setFiles, inputId],
  );
  // Files of 1000 and 500 bytes give 1500; the initial 0 covers an empty list.
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  const clear = () => {
    setFiles([]);
    onFilesChange?.([]);
  };
  return (
    <FileUploadCardContext value={state}>
      <div {...attributes} className={joinClasses("dxu-file-uploaded-template", className)}>
        <SvgUpload />
        <label htmlFor={inputId} className={joinClasses("dxu-file-card-text", files.length === 0 && "dxu-anchor")}>
          {files.length === 0 ? (emptyCard ?? translate("file.choose")) : files.map(({ name }) => name).join(", ")}
          {files.length > 0 && <span className="dxu-menu-description">{formatBytes(bytes)}</span>}
        </label>
        {input}
        {files.length > 0 && (
          <IconButton styleType="borderless" size="small" label={translate("general.clear")} onClick={clear}>
            <SvgCloseSmall />
          </IconButton>
        )}
      </div>
    </FileUploadCardContext>
  );
}

/** The file input of a card. It always holds the files that the card shows. */
function FileUploadCardInput({ id, onChange, className, ref, ...attributes }: ComponentPropsWithRef<"input">) {
  const { files, onFilesChange, setFiles, inputId, setInputId } = useFileUploadCard();
  const element = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // If the id is later taken away, the card keeps the last one and the input falls back to it,
    // so label and input still match.
    if (id !== undefined) setInputId(id);
  }, [id, setInputId]);
  useEffect(() => {
    if (!element.current) return;
    // A file input accepts only a FileList, and a DataTransfer is the way to build one. Setting it
    // fires no change event, so this can't loop. After clearing, it empties the input, and the
    // same file can be chosen again.
    const transfer = new DataTransfer();
    for (const file of files) transfer.items.add(file);
    element.current.files = transfer.files;
  }, [files]);
  return (
    <input
      {...attributes}
      type="file"
      id={id ?? inputId}
      ref={useRefs(element, ref)}
      className={joinClasses("dxu-visually-hidden", className)}
      onChange={(event) => {
        onChange?.(event);
        // An array of its own, because the effect above later replaces the input's list.
        const chosen = Array.from(event.target.files ?? []);
        onFilesChange?.(chosen);
        setFiles(chosen);
      }}
    />
  );
}
FileUploadCard.Input = FileUploadCardInput;
