import { type ComponentPropsWithRef, type ReactNode, useEffect, useRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { SvgStatusError, SvgStatusSuccess, SvgStatusWarning } from "#ui/kit/icons/icons.tsx";
import "./Input.css";

export type InputStatus = "positive" | "warning" | "negative";

export interface TextInputProps extends Omit<ComponentPropsWithRef<"input">, "size"> {
  readonly status?: InputStatus;
  readonly size?: "small" | "large";
}

/** A field for a text, or for a number with `type="number"`: its decimals may follow a comma or a point. */
export function TextInput({ status, size, className, ref, ...attributes }: TextInputProps) {
  return (
    <input
      type="text"
      // The browser's list of earlier texts would cover what is below the field, such as why a value is wrong.
      autoComplete="off"
      {...attributes}
      ref={useRefs(ref, attributes.type === "number" ? keepDecimalSeparator : undefined)}
      className={joinClasses("dxu-input", className)}
      aria-invalid={attributes["aria-invalid"] ?? (status === "negative" || undefined)}
      data-dxu-status={status}
      data-dxu-size={size}
    />
  );
}

function keepDecimalSeparator(field: HTMLInputElement | null): void {
  field?.addEventListener("beforeinput", replaceDecimalSeparator);
}

/** The browser drops the separator that isn't that of its language: "1,5" would become 15. */
function replaceDecimalSeparator(event: InputEvent): void {
  const { data, target } = event;
  // "1,500" stays with the browser, which knows thousands.
  if (!data || !/^[^.,]*[.,][^.,]*$/.test(data) || /[1-9],\d{3}$/.test(data)) return;
  const [, separator] = (0.5).toLocaleString(navigator.language);
  const text = data.replace(/[.,]/, separator);
  if (text === data) return;
  event.preventDefault();
  // Unlike a new value, this can be undone, and the page hears of it.
  (target as HTMLInputElement).ownerDocument.execCommand("insertText", false, text);
}

export interface TextareaProps extends ComponentPropsWithRef<"textarea"> {
  readonly status?: InputStatus;
}

export function Textarea({ status, className, ...attributes }: TextareaProps) {
  return (
    <textarea
      rows={3}
      {...attributes}
      className={joinClasses("dxu-input dxu-textarea", className)}
      aria-invalid={status === "negative" || undefined}
      data-dxu-status={status}
    />
  );
}

export interface InputProps extends Omit<TextInputProps, "size"> {
  /** Gives the field the focus whenever it becomes true. */
  readonly setFocus?: boolean;
  /** Gets the keys before any handler of the components around. */
  readonly nativeKeyHandler?: (event: KeyboardEvent) => void;
}

/** A field whose text is selected when it gets the focus. */
export function Input({ setFocus, nativeKeyHandler, className, ref, ...attributes }: InputProps) {
  const element = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (setFocus) element.current?.focus();
  }, [setFocus]);
  useEffect(() => {
    const { current } = element;
    if (!current || !nativeKeyHandler) return;
    current.addEventListener("keydown", nativeKeyHandler);
    return () => current.removeEventListener("keydown", nativeKeyHandler);
  }, [nativeKeyHandler]);
  return (
    <TextInput
      {...attributes}
      ref={useRefs(element, ref)}
      className={joinClasses("uicore-inputs-input", className)}
      onFocus={({ currentTarget }) => currentTarget.select()}
    />
  );
}

export interface IconInputProps extends InputProps {
  readonly icon: ReactNode;
  readonly containerClassName?: string;
}

/** A field with an icon at its left. */
export function IconInput({ icon, containerClassName, className, ...attributes }: IconInputProps) {
  return (
    <div className={joinClasses("core-iconInput-container", containerClassName)}>
      <Input {...attributes} className={joinClasses("core-input", className)} />
      <div className="core-iconInput-icon">{icon}</div>
    </div>
  );
}

const statusIcons = { success: SvgStatusSuccess, warning: SvgStatusWarning, error: SvgStatusError };

export interface InputLabelProps {
  readonly label?: ReactNode;
  readonly status?: keyof typeof statusIcons;
  readonly message?: ReactNode;
  readonly disabled?: boolean;
  readonly className?: string;
  readonly style?: React.CSSProperties;
  readonly labelClassName?: string;
  readonly labelStyle?: React.CSSProperties;
  readonly messageClassName?: string;
  readonly messageStyle?: React.CSSProperties;
  /** The field. */
  readonly children?: ReactNode;
}

/** A field under its label, with what is right or wrong about it below. */
export function InputLabel({
  label,
  status,
  message,
  disabled,
  className,
  style,
  labelClassName,
  labelStyle,
  messageClassName,
  messageStyle,
  children,
}: InputLabelProps) {
  const StatusIcon = status && statusIcons[status];
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is among the children
    <label
      className={joinClasses("uicore-inputs-labeled-input", disabled && "uicore-disabled", status, className)}
      style={style}
    >
      {label && (
        <div className={joinClasses("uicore-label", labelClassName)} style={labelStyle}>
          {label}
        </div>
      )}
      <div className={joinClasses("input", status && "with-icon")}>
        {children}
        {StatusIcon && <StatusIcon className="icon" />}
      </div>
      {message && (
        <div className={joinClasses("uicore-message", messageClassName)} style={messageStyle}>
          {message}
        </div>
      )}
    </label>
  );
}
