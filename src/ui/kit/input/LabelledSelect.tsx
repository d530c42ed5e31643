/*
 * Puts a select, its label and its message into an InputGrid, which names the select's trigger by
 * the label and describes it by the message. Props that aren't about the layout go on to the
 * select. The status marks the grid, the select and a message given as text.
 */
import { type ComponentPropsWithRef, isValidElement, type ReactNode } from "react";
import type { InputStatus } from "./Input.tsx";
import { InputGrid, type InputGridProps, Label, type LabelPlacement, type LabelProps } from "./InputGrid.tsx";
import { Select, type SelectProps } from "./Select.tsx";
import { StatusMessage } from "./StatusMessage.tsx";

interface LabelledSelectFieldProps {
  readonly label?: ReactNode;
  /**
   * Text is wrapped in a StatusMessage; an element is placed as it is, so the icon and the two
   * message props below don't reach it.
   */
  readonly message?: ReactNode;
  readonly status?: InputStatus;
  readonly svgIcon?: ReactNode;
  readonly displayStyle?: LabelPlacement;
  readonly required?: boolean;
  readonly disabled?: boolean;
  readonly wrapperProps?: InputGridProps;
  readonly labelProps?: LabelProps;
  readonly messageContentProps?: ComponentPropsWithRef<"span">;
  readonly messageIconProps?: ComponentPropsWithRef<"span">;
}

/** A select with its label, and a message below. */
export function LabelledSelectField<T>({
  label,
  message,
  status,
  svgIcon,
  displayStyle = "default",
  required = false,
  disabled = false,
  wrapperProps,
  labelProps,
  messageContentProps,
  messageIconProps,
  ...select
}: LabelledSelectFieldProps & SelectProps<T>) {
  // The label is a "div" because the trigger refers to its id. The select's fixed props follow the
  // spread, so callers can't change its style type.
  return (
    <InputGrid labelPlacement={displayStyle} {...wrapperProps} data-dxu-status={status}>
      {label && (
        <Label as="div" required={required} disabled={disabled} {...labelProps}>
          {label}
        </Label>
      )}
      <Select
        {...(select as SelectProps<T>)}
        required={required}
        disabled={disabled}
        status={status}
        styleType="default"
      />
      {isValidElement(message) || !message ? (
        message
      ) : (
        <StatusMessage
          status={status}
          startIcon={svgIcon}
          iconProps={messageIconProps}
          contentProps={messageContentProps}
        >
          {message}
        </StatusMessage>
      )}
    </InputGrid>
  );
}
