import type { ComponentPropsWithRef, ElementType } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import "./Text.css";

export interface TextProps extends ComponentPropsWithRef<"span"> {
  readonly variant?: "headline" | "title" | "subheading" | "leading" | "body" | "small";
  readonly isMuted?: boolean;
  /** What it is drawn as, such as "h2". */
  readonly as?: ElementType;
}

export function Text({ variant = "body", isMuted, as: Root = "span", className, ...attributes }: TextProps) {
  return (
    <Root
      {...attributes}
      className={joinClasses("dxu-text", isMuted && "dxu-muted", className)}
      data-dxu-variant={variant}
    />
  );
}

export interface AnchorProps extends ComponentPropsWithRef<"a"> {
  readonly underline?: boolean;
}

/** A link; without an address, a button that looks like one. */
export function Anchor({ underline = true, className, href, onClick, ref, ...attributes }: AnchorProps) {
  const shared = { className: joinClasses("dxu-anchor", !underline && "dxu-plain", className) };
  return href ? (
    <a {...attributes} {...shared} ref={ref} href={href} onClick={onClick} />
  ) : (
    <button {...(attributes as ComponentPropsWithRef<"button">)} {...shared} type="button" onClick={onClick as never} />
  );
}

export interface UnderlinedButtonProps extends Omit<ComponentPropsWithRef<"button">, "type"> {
  /** Called by pointer and keys. */
  readonly onActivate?: () => void;
}

/** A button within a text. */
export function UnderlinedButton({ onActivate, onClick, className, ...attributes }: UnderlinedButtonProps) {
  return (
    <button
      {...attributes}
      type="button"
      className={joinClasses("core-underlined-button dxu-anchor", className)}
      onClick={(event) => {
        onClick?.(event);
        onActivate?.();
      }}
    />
  );
}
