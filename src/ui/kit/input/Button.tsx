import type { ComponentPropsWithRef, ElementType, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { Tooltip, type TooltipProps } from "#ui/kit/overlay/Tooltip.tsx";
import "./Button.css";

export type ButtonStyle = "default" | "high-visibility" | "cta" | "borderless";
export type ButtonSize = "small" | "large";

interface FormProps {
  /** What the button is drawn as, such as "a". */
  readonly as?: ElementType;
}

export interface ButtonProps extends FormProps, ComponentPropsWithRef<"button"> {
  /** "high-visibility" is the main button: one on a screen. */
  readonly styleType?: ButtonStyle;
  readonly size?: ButtonSize;
  readonly startIcon?: ReactNode;
  readonly endIcon?: ReactNode;
}

/** A button with a text. */
export function Button({
  as: Root = "button",
  styleType = "default",
  size,
  startIcon,
  endIcon,
  className,
  children,
  ...props
}: ButtonProps) {
  return (
    <Root
      type={Root === "button" ? "button" : undefined}
      {...props}
      className={joinClasses("dxu-button", className)}
      data-dxu-variant={styleType}
      data-dxu-size={size}
    >
      {startIcon}
      {typeof children === "string" ? <span className="dxu-cut">{children}</span> : children}
      {endIcon}
    </Root>
  );
}

export interface IconButtonProps extends FormProps, ComponentPropsWithRef<"button"> {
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
  as: Root = "button",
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
    <Root
      type={Root === "button" ? "button" : undefined}
      {...props}
      className={joinClasses("dxu-button", "dxu-icon-button", className)}
      data-dxu-variant={styleType}
      data-dxu-size={size}
      data-dxu-active={isActive || undefined}
    >
      {children}
    </Root>
  );
  return label ? (
    <Tooltip ariaStrategy="label" {...labelProps} content={label}>
      {button}
    </Tooltip>
  ) : (
    button
  );
}
