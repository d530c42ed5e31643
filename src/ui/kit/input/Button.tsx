import type { ComponentPropsWithRef, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Tooltip, type TooltipProps } from "#ui/kit/overlay/Tooltip.tsx";
import "./Button.css";

export type ButtonStyle = "default" | "high-visibility" | "cta" | "borderless";
export type ButtonSize = "small" | "large";

export interface ButtonProps extends ComponentPropsWithRef<"button"> {
  /** "high-visibility" is the main button: one on a screen. */
  readonly styleType?: ButtonStyle;
  readonly size?: ButtonSize;
  readonly startIcon?: ReactNode;
  readonly endIcon?: ReactNode;
}

/** A button with a text. */
export function Button({
  styleType = "default",
  size,
  startIcon,
  endIcon,
  className,
  children,
  ...props
}: ButtonProps) {
  return (
    <button
      type="button"
      {...props}
      className={joinClasses("dxu-button", className)}
      data-dxu-variant={styleType}
      data-dxu-size={size}
    >
      {startIcon}
      {children}
      {endIcon}
    </button>
  );
}

export interface IconButtonProps extends ComponentPropsWithRef<"button"> {
  /** Names the button, and is its tooltip. */
  readonly label?: ReactNode;
  readonly labelProps?: Omit<TooltipProps, "content" | "children">;
  readonly styleType?: ButtonStyle;
  readonly size?: ButtonSize;
  /** Draws the button as chosen. For a switch, say so with `aria-pressed`, which looks the same. */
  readonly isActive?: boolean;
}

/** A button with only an icon. */
export function IconButton({
  label,
  labelProps,
  styleType = "default",
  size,
  isActive,
  className,
  children,
  ...props
}: IconButtonProps) {
  const button = (
    <button
      type="button"
      {...props}
      className={joinClasses("dxu-button", "dxu-icon-button", className)}
      data-dxu-variant={styleType}
      data-dxu-size={size}
      data-dxu-active={isActive || undefined}
    >
      {children}
    </button>
  );
  return label ? (
    <Tooltip ariaStrategy="label" {...labelProps} content={label}>
      {button}
    </Tooltip>
  ) : (
    button
  );
}
